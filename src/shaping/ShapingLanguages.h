// The languages that a font draws in a way of their own.
#pragma once

#include "platform/facereader/TableView.h"
#include "platform/plinth/PLArray.h"

// By the table 'GSUB'. For rules that hold for a whole script, the script's name stands in the list: "Deva".
// Some may be there several times.
TPLRef<PLArray> CopyShapingLanguages(TableView gsub);
