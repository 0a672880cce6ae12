#!/bin/sh
# Installs the library into a folder of its own and builds and runs the examples against that copy,
# through the CMake package and through pkg-config: test-install.sh SOURCES BUILD
set -eu
sources=$1 build=$2
copy=$(mktemp -d)
trap 'rm -rf "$copy"' EXIT

# The folder is moved after installing: nothing in it may hold on to where it was.
cmake --install "$build" --prefix "$copy/first" >/dev/null
mv "$copy/first" "$copy/installed"

cmake -S "$sources/examples" -B "$copy/build" -G Ninja -DCMAKE_PREFIX_PATH="$copy/installed" >/dev/null
cmake --build "$copy/build" --target break-lines cairo-buffer
"$copy/build/break-lines"

PKG_CONFIG_PATH=$(dirname "$(find "$copy/installed" -name quillet.pc)")
export PKG_CONFIG_PATH
c++ -std=c++20 "$sources/tests/package/style-name.cpp" $(pkg-config --cflags --libs quillet) -o "$copy/style-name"
style=$(LANGUAGE=de LANG=de_DE.UTF-8 LD_LIBRARY_PATH=$(pkg-config --variable=libdir quillet) "$copy/style-name")
echo "$style"
[ "$style" = Fett ]
