/*
 * Reports the library's version as one fixed number.
 */
#include <quillet/Quillet.h>

uint32_t QLGetQuilletVersion() { return 0x000D0000; }
