# Sourced by ./play and ./test: installs what is missing, then builds.
#   build FOLDER TARGETS [cmake options]
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."
# The packages fit together only with Debian's own programs.
export PATH=/usr/bin:/bin:$PATH CC=gcc CXX=g++
# Containers and build agents may have no home folder that can be written.
[ -w "${HOME:-}" ] || export HOME=$PWD/build-home

PACKAGES=(
    g++ cmake ninja-build ccache mold pkg-config
    libbullet-dev libenet-dev libcurl4-openssl-dev libsodium-dev nlohmann-json3-dev
    libprotobuf-dev protobuf-compiler libgrpc++-dev protobuf-compiler-grpc
    liblz4-dev libcpp-httplib-dev libsqlite3-dev libicu-dev librecast-dev
    libsdl2-dev libdecor-0-plugin-1-cairo libepoxy-dev libegl1 libegl-mesa0 libgles2 libgl1-mesa-dri
    libfreetype-dev libharfbuzz-dev fonts-lato librsvg2-dev libpng-dev libjpeg-dev libtinygltf-dev libmeshoptimizer-dev
    libopenal-dev libvorbis-dev libopus-dev libavformat-dev libavcodec-dev libswscale-dev
    libgtest-dev libgmock-dev libbenchmark-dev openssl libssl-dev ca-certificates
)

install_packages() {
    local missing=() root=() installed
    installed=$(dpkg-query -W -f='${db:Status-Status} ${Package}\n')
    for package in "${PACKAGES[@]}"; do
        [[ $'\n'$installed$'\n' == *$'\n'"installed $package"$'\n'* ]] || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    echo "Packages to install: ${missing[*]}"
    [ "$(id -u)" -eq 0 ] || root=(sudo)
    if ! "${root[@]}" apt-get --version >/dev/null 2>&1; then
        echo "Only root may do that. Run this as root, then start again:" >&2
        echo "    apt-get install ${missing[*]}" >&2
        exit 1
    fi
    "${root[@]}" apt-get update -qq || echo "Some lists of packages are old." >&2
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends "${missing[@]}"
}

# at_once MOST MEGABYTES: how many processes may run side by side when each takes so much memory.
at_once() {
    local room
    room=$(($(awk '/^MemAvailable/ {print $2}' /proc/meminfo) / 1000 / $2))
    echo $((room < 1 ? 1 : room < $1 ? room : $1))
}

# Logs, /health and the settings name the build by it.
note_build() {
    local commit file=content/build-infos.json
    rm -f "$file"  # another user may have written it
    commit=$(git describe --always --dirty --exclude='*' 2>/dev/null) || return 0
    echo "{\"GIT_COMMIT\": \"${commit%-dirty}\", \"BUILD_DISPLAY_NAME\": \"$commit\"}" >"$file"
}

build() {
    local folder=$1 targets=$2
    shift 2
    [ -w . ] || { echo "You may not write to $PWD. Copy it to your home folder, and start there." >&2; exit 1; }
    if [ -e "$folder" ] && [ ! -w "$folder" ]; then
        echo "Another user has built here. Remove that folder, then start again:" >&2
        echo "    sudo rm -r '$PWD/$folder'" >&2
        exit 1
    fi
    # A folder that was moved or copied can't go on with its build.
    local home
    home=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null) || true
    [ -z "$home" ] || [ "$home" -ef . ] || rm -r "$folder"
    [ -f "$folder/build.ninja" ] || echo "Building. The first time, that takes some minutes."
    mkdir -p "$folder"
    local lock
    exec {lock}>"$folder/lock"
    flock -n $lock || { echo "Another build runs in this folder. Waiting for it."; flock $lock; }
    # A power cut leaves empty files, which would count as finished.
    find "$folder" -type f -empty \( -name '*.o' -o -name '*.a' -o -name '*.gch' -o -name '*.pb.*' -o -perm -u+x \) -delete
    [ -z "$(find "$folder/baked" -type f -empty ! -name done 2>/dev/null)" ] || rm -r "$folder/baked"
    cmake -S . -B "$folder" -G Ninja "$@" >"$folder/cmake.log" 2>&1 || { cat "$folder/cmake.log"; return 1; }
    note_build
    local megabytes=700  # for each compiler
    [[ $* != *SANITIZE* ]] || megabytes=1000
    # shellcheck disable=SC2086
    ninja -C "$folder" -j "$(at_once $(($(nproc) + 2)) $megabytes)" $targets
    exec {lock}>&-  # the game that ./play starts now would keep it
}

install_packages
