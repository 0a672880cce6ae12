// Language tags come with documents, so there is no end to them.
#pragma once

// A cache by language tag that has so many entries begins anew. Unicode's locale data have fewer.
constexpr long kMostCachedLanguages = 1024;
