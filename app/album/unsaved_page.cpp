/*
 * Packs a half-written album page into one text for an unsaved file and unpacks it again. The text
 * is the word Page and seven values, each with a zero byte before it, so writer and reader must
 * keep the same order.
 */
#include "app/album/unsaved_page.h"

#include "platform/core/text.h"

namespace {

constexpr std::string_view Page = "Page";
constexpr char End = '\0';  // of each text

}  // namespace

TUnsavedFile KeepUnsavedPage(std::int64_t user_num, const TUnsavedPage& page) {
  std::string text(Page);
  const std::string copied = page.Copied ? "copied" : "";
  for (const std::string& one :
       {page.Photo, page.Desc, page.PhotoBefore, page.DescBefore, copied, page.Replaced, page.Unwanted})
    text += End + one;
  return WriteUnsavedFile(user_num, page.File, text);
}

std::optional<TUnsavedPage> FindUnsavedPage(std::int64_t user_num) {
  TUnsavedPage page;
  page.File = FindUnsavedFile(user_num, [&](const std::string& text) {
    std::vector<std::string_view> texts = Split(text, End);
    // Files with another first word are not pages and are passed over.
    if (texts[0] != Page) return false;
    texts.resize(8);  // one that is missing is empty
    // This empties File as well; the assignment around the search runs afterwards and fills it.
    page = {.Photo = std::string(texts[1]),
            .Desc = std::string(texts[2]),
            .PhotoBefore = std::string(texts[3]),
            .DescBefore = std::string(texts[4]),
            .Copied = !texts[5].empty(),
            .Replaced = std::string(texts[6]),
            .Unwanted = std::string(texts[7])};
    return true;
  });
  return page.File ? std::optional(page) : std::nullopt;
}
