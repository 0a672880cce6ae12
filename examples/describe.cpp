/*
 * Prints the retain count of the constant for true.
 */
#include <plinth/PLBase.h>

#include <cstdio>
int main() { std::printf("%ld\n", PLGetRetainCount(kPLBooleanTrue)); }
