// The sizes of the fonts of menus, from the user's settings.
#pragma once

struct MenuFontSizes {
  double title, item;
};

// Read on first use, and again after "UAPMenuFontSizeDidChangeNotification" was posted. That is passed on as
// "QLMenuFontSizeDidChangeNotification".
MenuFontSizes GetMenuFontSizes();
