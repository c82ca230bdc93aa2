# Brings a fresh Debian or Ubuntu machine to a configured build. Sourced by ./run and ./test.
#
# On an Arm machine the build is native. Elsewhere it is a cross build against a tree of Arm libraries, and the
# programs run under emulation. Everything made here lies in build/; a second call finds it and does nothing.
#
#   BUILD     another build folder (build)
#   ARM_TREE  another place for the tree of Arm libraries (build/arm)
#
# A compiler takes up to 1.5 GB. Where memory is short, CMAKE_BUILD_PARALLEL_LEVEL says how many run at once.
set -euo pipefail
top=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd -P)
build=${BUILD:-$top/build}
case $build in /*) ;; *) build=$top/$build ;; esac
tree=${ARM_TREE:-$top/build/arm}
case $tree in /*) ;; *) tree=$top/$tree ;; esac

fail() { echo "$(basename "$0"): $*" >&2; exit 1; }
quietly() {  # TASK COMMAND...: shows the output of a command only when it fails
    local task=$1 log=$build/setup.log
    shift
    mkdir -p "$build"
    "$@" >"$log" 2>&1 </dev/null || { tail -n 30 "$log" >&2; fail "$task failed; the whole output is in $log"; }
}

cached() { sed -n "s/^$1:INTERNAL=//p" "$build/CMakeCache.txt" 2>/dev/null || true; }
checkout_of_build() {  # prints the sources that the build folder belongs to
    # One that was copied or moved with them would go on building the old ones. It belongs to none, and is made anew.
    local sources
    sources=$(cached CMAKE_HOME_DIRECTORY)
    if [ "$(cached CMAKE_CACHEFILE_DIR)" -ef "$build" ] && [ -e "$sources" ]; then echo "$sources"; fi
}

install_packages() {
    command -v apt-get >/dev/null || return 0  # other distributions' packages are up to the administrator
    local missing=() package
    for package; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    local as=()
    if [ "$(id -u)" -ne 0 ]; then
        command -v sudo >/dev/null || fail "these packages are missing, and without root or sudo they can't be installed: ${missing[*]}"
        as=(sudo)
    fi
    echo "Installing: ${missing[*]}"
    # A list that can't be updated, of some other source, may not matter.
    quietly "installing ${missing[*]}" "${as[@]}" sh -c 'apt-get update -qq; DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "$@"' sh "${missing[@]}"
}

make_arm_tree() {  # Arm libraries and headers, unpacked beside the host's own packages and independent of them
    local compiler packages old made=$tree/made-of archive=$build/arm.tar
    compiler=$(aarch64-linux-gnu-g++ -dumpversion)
    packages=libc6-dev,libstdc++-${compiler%%.*}-dev,libgomp1,libgfortran5,libopenmpi-dev,openmpi-bin,libbenchmark-dev
    packages+=',?exact-name(libmemkind-dev)'  # a pattern, since not every release has it
    old=$(cat "$made" 2>/dev/null) || true
    [ "$old" = "$packages" ] && return
    [[ $old == @(unfinished|libc6-dev,libstdc++-*) || -z $(ls -A "$tree" 2>/dev/null) ]] || fail "$tree isn't empty, and wasn't made here: set ARM_TREE to a new folder"
    echo "Making the tree of Arm libraries"
    local release components=main
    release=$(. /etc/os-release && echo "$VERSION_CODENAME")
    grep -q '^ID=ubuntu' /etc/os-release && components=main,universe
    # Nothing is run or configured in the tree, so this works without root too.
    quietly "downloading the Arm libraries" mmdebstrap --mode=chrootless --architectures=arm64 --variant=extract --components="$components" --include="$packages" "$release" "$archive"
    mkdir -p "$tree"
    echo unfinished >"$made"  # stays until all is there: whatever stops this, the next call starts anew
    find "$tree/" -xdev -mindepth 1 ! -samefile "$made" -delete  # but not the folder: it may be a link, or a disk's place
    tar -xf "$archive" -C "$tree" --no-same-owner --no-same-permissions --exclude='./dev/*'
    rm "$archive"
    [ -e "$tree/lib" ] || ln -s usr/lib "$tree/lib"  # programs look for their loader there
    echo "$packages" >"$made"
}

set_up() {
    local common=(cmake ninja-build googletest openmpi-bin python3) options=() owner
    owner=$(checkout_of_build)
    [ -z "$owner" ] || [ "$owner" -ef "$top" ] || fail "$build is the build folder of $owner: set BUILD to another one"
    emulate=()
    if [ "$(uname -m)" = aarch64 ]; then
        ! grep -qP '^Features(?!.*\bsve\b)' /proc/cpuinfo || fail "this processor has no scalable vectors (SVE), which the libraries need"
        install_packages "${common[@]}" g++ gfortran libopenmpi-dev libbenchmark-dev
        ! apt-cache show libmemkind-dev >/dev/null 2>&1 || install_packages libmemkind-dev  # not every release has it
        export CC="${CC:-gcc}" CXX="${CXX:-g++}" FC="${FC:-gfortran}"  # those of a loaded module: cc is the system's own, often an older one
    else
        command -v apt-get >/dev/null || fail "this machine has no apt-get: Debian or Ubuntu is needed to build for Arm on it"
        install_packages "${common[@]}" g++-aarch64-linux-gnu gfortran-aarch64-linux-gnu qemu-user mmdebstrap
        make_arm_tree
        emulate=(env QEMU_CPU="${QEMU_CPU:-max,sve-default-vector-length=32}" qemu-aarch64 -L "$tree")
        options=(-DCMAKE_TOOLCHAIN_FILE="$top/cmake/aarch64.cmake" -DARM_TREE="$tree")
    fi
    command -v ccache >/dev/null && options+=(-DCMAKE_CXX_COMPILER_LAUNCHER=ccache -DCMAKE_C_COMPILER_LAUNCHER=ccache)
    [ -n "$owner" ] && [ -e "$build/build.ninja" ] && return
    quietly "configuring the build" cmake --fresh -S "$top" -B "$build" -G Ninja "${options[@]}"
    sed -n 's/^Note: //p' "$build/setup.log"
}

compile() {  # shows its progress to a person only
    if [ -t 1 ]; then cmake --build "$build" -- "$@"
    else cmake --build "$build" -- --quiet "$@" | sed '/^ninja: no work to do/d'
    fi || fail "the build failed"
}
