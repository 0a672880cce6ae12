// The 'OS/2' table of a face. Fields that an older or shorter table lacks read as 0: ask holds() where
// that matters.
#pragma once

#include "platform/facereader/TableView.h"

struct OS2 : TableView {
  explicit OS2(TPLRef<PLData> table) : TableView(table.get()), data(std::move(table)) {}
  const TPLRef<PLData> data;
};
