#include "app/album/unsaved_page.h"

#include "app/common/unsaved_files.h"
#include "platform/core/files.h"
#include "platform/core/text.h"

namespace {

constexpr std::string_view Page = "Page";
constexpr char End = '\0';  // of each text

}  // namespace

void KeepUnsavedPage(std::int64_t user_num, const TUnsavedPage& page) {
  std::string text(Page);
  const std::string copied = page.Copied ? "copied" : "";
  for (const std::string& one :
       {page.Photo, page.Desc, page.PhotoBefore, page.DescBefore, copied, page.Replaced, page.Unwanted})
    text += End + one;
  WriteUnsavedFile(user_num, page.File, text);
}

std::optional<TUnsavedPage> FindUnsavedPage(std::int64_t user_num) {
  for (const std::string& file : UnsavedFiles(user_num)) {
    const std::string bytes = ReadFile(file);
    const auto texts = Split(bytes, End);
    const auto text = [&](std::size_t i) { return i < texts.size() ? std::string(texts[i]) : ""; };
    if (texts.size() >= 5 && texts[0] == Page)  // earlier versions wrote no more
      return TUnsavedPage{text(1), text(2), text(3), text(4), !text(5).empty(), text(6), text(7), file};
  }
  return {};
}
