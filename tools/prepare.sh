# Sourced by ./orvane and ./check: installs missing packages, configures, builds.
# Expects `root` to be the top folder of the clone.

build="$root/build/release"

install_packages()
{
    local name reason installed missing=() admin=()
    installed=$(dpkg-query -W -f '${Package} ${db:Status-Status}\n')
    while read -r name reason; do
        case "$name" in ''|'#'*) continue ;; esac
        [[ $'\n'$installed == *$'\n'"$name installed"* ]] && continue
        missing+=("$name")
        echo "Missing package $name: $reason"
    done < "$root/packages.txt"
    [ ${#missing[@]} -eq 0 ] && return 0

    if [ "$(id -u)" != 0 ]; then
        admin=(sudo)
        echo "Installing them needs administrator rights; sudo may ask for your password."
    fi
    "${admin[@]}" apt-get -o DPkg::Lock::Timeout=600 update &&
        "${admin[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends \
            -o DPkg::Lock::Timeout=600 "${missing[@]}"
}

# build_targets [TARGET ...]: everything without a target. Sets build_seconds.
build_targets()
{
    local begin=$SECONDS log="$root/build/configure.log"
    mkdir -p "$root/build"
    # Once it is configured, the build knows by itself when to configure again.
    if [ ! "$build/build.ninja" -nt "$root/CMakePresets.json" ] &&
        ! cmake -S "$root" --preset release > "$log" 2>&1; then
        cat "$log" >&2
        return 1
    fi
    cmake --build "$build" ${1:+--target "$@"} || return 1
    build_seconds=$((SECONDS - begin))
}
