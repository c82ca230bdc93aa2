# Builds for 64-bit Arm on another machine. ARM_TREE is a tree of Arm libraries, in which the emulator finds them too.
set(CMAKE_SYSTEM_NAME Linux)
set(CMAKE_SYSTEM_PROCESSOR aarch64)
set(CMAKE_LIBRARY_ARCHITECTURE aarch64-linux-gnu)  # CMake doesn't see it by itself if the tree's path has a blank
list(APPEND CMAKE_TRY_COMPILE_PLATFORM_VARIABLES ARM_TREE)
set(CMAKE_SYSROOT ${ARM_TREE})
set(CMAKE_C_COMPILER aarch64-linux-gnu-gcc)
set(CMAKE_CXX_COMPILER aarch64-linux-gnu-g++)
set(CMAKE_Fortran_COMPILER aarch64-linux-gnu-gfortran)
set(CMAKE_CROSSCOMPILING_EMULATOR qemu-aarch64 -L ${ARM_TREE})
set(CMAKE_FIND_ROOT_PATH_MODE_PROGRAM NEVER)
set(CMAKE_FIND_ROOT_PATH_MODE_LIBRARY ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_INCLUDE ONLY)
set(CMAKE_FIND_ROOT_PATH_MODE_PACKAGE ONLY)

# The tree's Open MPI. CMake would ask mpicc, which only knows the one of this machine.
set(mpi ${ARM_TREE}/usr/lib/aarch64-linux-gnu/openmpi)
set(MPI_C_COMPILER_INCLUDE_DIRS ${mpi}/include)
set(MPI_C_LIB_NAMES mpi)
file(GLOB MPI_mpi_LIBRARY ${mpi}/lib/libmpi.so ${mpi}/lib/libopen_mpi.so)  # version 6 has its constants in the second
