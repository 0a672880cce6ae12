#!/bin/sh
# Each public header compiles alone and without warnings, Quillet.h leads to all of them, and does so behind the
# macros of X11:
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
printf '#include <%s>\n' X11/Xlib.h X11/Xutil.h quillet/Quillet.h |
  "$compiler" -std=c++20 -I. -fsyntax-only -x c++ - || status=1
exit $status
