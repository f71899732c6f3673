#pragma once

#include <functional>
#include <optional>

#include "controls/themed/controls/html_render.h"

// For the renderer only.

constexpr int LargestHTMLSize = 0xFFFF;  // of an item, in pixels

// The items of a text, beginning with a break unless there are none. Only pictures and rules have their sizes yet.
std::vector<TElHTMLItem> ParseHTML(std::u16string_view text, const TElHTMLData& looks, std::optional<int> wrap_at,
                                   const std::function<TBitmap*(const TElFString& source)>& picture);

// What an "&" before `rest` stands for, and how much of `rest` belongs to it. One that begins no entity is itself; a
// character of 0 is an unknown one, which shows nothing.
struct TEntity {
  char32_t Character;
  std::size_t Length;
};
TEntity EntityAt(std::u16string_view rest);

int WidthOfItem(const TElHTMLData& looks, const TElHTMLItem& item);  // of a break without its line
