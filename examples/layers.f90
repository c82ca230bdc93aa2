! Heat spreads in a block of metal, whose layers are divided over the processes of an MPI program:
!
!     mpif90 layers.f90 $(pkg-config --libs vfft_mpi) && mpirun -n 4 ./a.out
module distributed_transforms
    use iso_c_binding
    implicit none
    interface  ! lengths go from the last index to the first, and a communicator is the integer that Fortran has for it
        integer(c_intptr_t) function local_size(n0, n1, n2, comm, rows, start) bind(C, name='arx_fft_mpi_local_size_3d_f03')
            import
            integer(c_intptr_t), value :: n0, n1, n2
            integer(c_int), value :: comm
            integer(c_intptr_t) :: rows, start
        end function
        type(c_ptr) function plan_to_waves(n0, n1, n2, in, out, comm, flags) bind(C, name='arx_fft_mpi_plan_dft_r2c_3d_f03')
            import
            integer(c_intptr_t), value :: n0, n1, n2
            real(c_double) :: in(*)
            complex(c_double_complex) :: out(*)
            integer(c_int), value :: comm, flags
        end function
        type(c_ptr) function plan_from_waves(n0, n1, n2, in, out, comm, flags) bind(C, name='arx_fft_mpi_plan_dft_c2r_3d_f03')
            import
            integer(c_intptr_t), value :: n0, n1, n2
            complex(c_double_complex) :: in(*)
            real(c_double) :: out(*)
            integer(c_int), value :: comm, flags
        end function
        subroutine to_waves(plan, in, out) bind(C, name='arx_fft_mpi_execute_dft_r2c')
            import
            type(c_ptr), value :: plan
            real(c_double) :: in(*)
            complex(c_double_complex) :: out(*)
        end subroutine
        subroutine from_waves(plan, in, out) bind(C, name='arx_fft_mpi_execute_dft_c2r')
            import
            type(c_ptr), value :: plan
            complex(c_double_complex) :: in(*)
            real(c_double) :: out(*)
        end subroutine
        subroutine destroy_plan(plan) bind(C, name='arx_fft_destroy_plan')
            import
            type(c_ptr), value :: plan
        end subroutine
    end interface
end module

program layers
    use distributed_transforms
    implicit none
    include 'mpif.h'
    integer(c_intptr_t), parameter :: nx = 48, ny = 40, nz = 36
    real(c_double), parameter :: circle = 2 * acos(-1d0), time = log(2d0) / 3  ! in which the wave (1, 1, 1) fades to a half
    real(c_double), allocatable, target :: room(:)
    complex(c_double_complex), allocatable, target :: room_for_waves(:)
    real(c_double), pointer :: heat(:, :, :)
    complex(c_double_complex), pointer :: waves(:, :, :)
    real(c_double) :: here, hottest
    integer(c_intptr_t) :: size, mine, first, i, j, k
    type(c_ptr) :: there, back
    integer :: me, error

    call MPI_Init(error)
    call MPI_Comm_rank(MPI_COMM_WORLD, me, error)

    ! Each process holds some layers. Rows of reals have the room of their half spectrum.
    size = local_size(nz, ny, nx/2 + 1, MPI_COMM_WORLD, mine, first)
    allocate(room(2 * size), room_for_waves(size))
    heat(1:2*(nx/2 + 1), 1:ny, 1:mine) => room
    waves(0:nx/2, 0:ny-1, 1:mine) => room_for_waves
    there = plan_to_waves(nz, ny, nx, room, room_for_waves, MPI_COMM_WORLD, 0)
    back = plan_from_waves(nz, ny, nx, room_for_waves, room, MPI_COMM_WORLD, 0)
    if (.not. (c_associated(there) .and. c_associated(back))) call MPI_Abort(MPI_COMM_WORLD, 1, error)

    do concurrent (i = 1:nx, j = 1:ny, k = 1:mine)
        heat(i, j, k) = 50 + 40 * sin(circle * i / nx) * sin(circle * j / ny) * sin(circle * (first + k) / nz)
    end do
    call to_waves(there, room, room_for_waves)
    do concurrent (i = 0:nx/2, j = 0:ny-1, k = 1:mine)
        waves(i, j, k) = waves(i, j, k) * exp(-time * (i**2 + min(j, ny - j)**2 + min(first + k - 1, nz - first - k + 1)**2))
    end do
    call from_waves(back, room_for_waves, room)

    here = maxval(heat(:nx, :, :)) / (nx * ny * nz)  ! both transforms together multiply by the number of points
    call MPI_Reduce(here, hottest, 1, MPI_DOUBLE_PRECISION, MPI_MAX, 0, MPI_COMM_WORLD, error)
    if (me == 0) print '(a,f5.1,a)', 'The hottest place had 90 degrees and has', hottest, ' now'

    call destroy_plan(there)
    call destroy_plan(back)
    call MPI_Finalize(error)
end program
