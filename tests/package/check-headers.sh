#!/bin/sh
# Each public header compiles alone and without warnings, and Quillet.h leads to all of them:
# check-headers.sh COMPILER INCLUDE
set -eu
compiler=$1
cd "$2"
reached=$("$compiler" -std=c++20 -I. -MM -x c++ quillet/Quillet.h)
status=0
for header in */*.h; do
  echo "#include <$header>" |
    "$compiler" -std=c++20 -I. -Wall -Wextra -Wpedantic -Werror -fsyntax-only -x c++ - || status=1
  case $reached in
    *"$header"*) ;;
    *) echo "Quillet.h does not include $header" && status=1 ;;
  esac
done
exit $status
