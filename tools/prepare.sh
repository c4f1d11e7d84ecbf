# Sourced by ./orvane, ./check and the scripts here: installs missing packages, configures, builds.
# Expects `root` to be the top folder of the clone.

build="$root/build/release"

# install_packages [FILE]: those of packages.txt, or of another list in its form.
install_packages()
{
    local name reason installed missing=() admin=()
    installed=$(dpkg-query -W -f '${Package} ${db:Status-Status}\n')
    while read -r name reason; do
        case "$name" in ''|'#'*) continue ;; esac
        [[ $'\n'$installed == *$'\n'"$name installed"* ]] && continue
        missing+=("$name")
        echo "Missing package $name: $reason"
    done < "${1:-$root/packages.txt}"
    [ ${#missing[@]} -eq 0 ] && return 0

    if [ "$(id -u)" != 0 ]; then
        admin=(sudo)
        echo "Installing them needs administrator rights; sudo may ask for your password."
    fi
    # The update fails for one source that is gone, such as the DVD that Debian came on. The others may do, and
    # without input the installation doesn't wait for that DVD.
    "${admin[@]}" env DEBIAN_FRONTEND=noninteractive sh -c 'apt-get update
        apt-get install -y --no-install-recommends -o DPkg::Lock::Timeout=600 "$@" < /dev/null' sh "${missing[@]}" &&
        return 0
    [ "$(id -u)" = 0 ] || echo "Without sudo, root can install them: apt-get install ${missing[*]}"
    return 1
}

# Shells set much for other builds: conda's compilers, a VTK_DIR, a CPATH with older headers, MATLAB's libraries.
cmake()
{
    local name kept=()
    for name in HOME TERM LANG TMPDIR CMAKE_BUILD_PARALLEL_LEVEL "${!XDG_@}" "${!CCACHE_@}"; do
        [ -z "${!name:-}" ] || kept+=("$name=${!name}")
    done
    env -i PATH=/usr/bin:/bin "${kept[@]}" cmake "$@"
}

configure()
{
    local log="$root/build/configure.log"
    mkdir -p "$root/build"
    if ! cmake "$@" -S "$root" --preset release > "$log" 2>&1; then
        cat "$log" >&2
        return 1
    fi
}

# build_targets [TARGET ...]: everything without a target. Sets build_seconds.
build_targets()
{
    local begin=$SECONDS
    # Once it is configured as this file does, the build knows by itself when to configure again. That of a clone that
    # was moved or copied belongs to the former one.
    [ "$build/build.ninja" -nt "$root/CMakePresets.json" ] && [ "$build/build.ninja" -nt "$root/tools/prepare.sh" ] &&
        [ "$build/bin/orvane.prefs" -ef "$root/modules/orvane.prefs" ] ||
        { rm -f "$build/build.ninja" && configure --fresh; } || return 1
    # ccache fails where it can't write, as in a container that runs with a number for its user.
    [ -w "${HOME:-}" ] || export CCACHE_DISABLE=1
    cmake --build "$build" ${1:+--target "$@"} || return 1
    build_seconds=$((SECONDS - begin))
}
