! A Fortran program with an error handler of its own, which tells the routines apart by their names.
program main
    implicit none
    double precision :: a(4) = 0
    call dgemm('N', 'N', -1, 1, 1, 1d0, a, 1, a, 1, 1d0, a, 1)
    call dtrsm('L', 'U', 'N', 'N', -1, 1, 1d0, a, 1, a, 1)
end program

subroutine xerbla(srname, info)
    implicit none
    character(*), intent(in) :: srname
    integer, intent(in) :: info
    if (srname == 'DGEMM') print '(a,i0)', ' DGEMM ', info
    if (srname == 'DTRSM') print '(a,i0)', ' DTRSM ', info
end subroutine
