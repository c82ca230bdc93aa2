! Heat spreads in a ring of metal: each wave in the temperatures fades at a rate of its own.
!
!     gfortran heat.f90 $(pkg-config --libs vblas vfft_mpi)
program heat
    implicit none
    integer, parameter :: n = 360
    integer(8) :: forward, backward, arx_fft_plan_dft_r2c_1d, arx_fft_plan_dft_c2r_1d
    double precision :: temperatures(n)
    double complex :: waves(0:n/2)
    integer :: k

    forward = arx_fft_plan_dft_r2c_1d(n, temperatures, waves, 0)
    backward = arx_fft_plan_dft_c2r_1d(n, waves, temperatures, 0)
    if (forward == 0 .or. backward == 0) error stop 'There is no memory for a plan'

    temperatures(:n/2) = 100
    temperatures(n/2+1:) = 20
    call arx_fft_execute_dft_r2c(forward, temperatures, waves)
    waves = [(waves(k) * exp(-dble(k)**2), k = 0, n/2)]
    call zdscal(size(waves), 1d0 / n, waves, 1)  ! both transforms together multiply by n
    call arx_fft_execute_dft_c2r(backward, waves, temperatures)
    print '(a,f5.1,a,f5.1,a)', 'Of 20 and 100 degrees are left', minval(temperatures), ' and', maxval(temperatures), ' degrees'

    call arx_fft_destroy_plan(forward)
    call arx_fft_destroy_plan(backward)
end program
