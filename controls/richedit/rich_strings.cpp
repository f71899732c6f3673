/*
 * Shows a rich edit's text as a list of lines, worked out from the edit's own line positions.
 * While the edit is loading, the list calls go to the inherited storage instead, and TakeDescribed
 * later empties that into one text. Put, Insert and Delete check the index and then change the
 * text through Replace. The memory stream at the end grows in whole steps, so that many small
 * writes cause few copies.
 */
#include "controls/richedit/rich_strings.h"

#include <limits>

#include "controls/richedit/custom_rich_edit.h"
#include "platform/core/files.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"
#include "platform/core/text.h"
#include "platform/graphics/rich_characters.h"

PUBLISHED(TwwRichEditStrings) {}

// --- TwwRichEditStrings ------------------------------------------------------------------------------------

bool TwwRichEditStrings::Describing() const { return edit_.Is(csLoading); }

std::string TwwRichEditStrings::TakeDescribed() {
  std::string text;
  for (const TLine& line : std::exchange(Lines(), {})) text += line.Text + "\r\n";
  // Cuts the last line break. With no lines, size() - 2 wraps to a huge count, which substr limits
  // to the text's end.
  return text.substr(0, text.size() - 2);
}

int TwwRichEditStrings::Count() const {
  if (Describing()) return inherited::Count();
  const int count = edit_.LineCount();
  // With the lines "a" and "" the count is 1; Get and Put still reach the second, as they test
  // against LineCount.
  return edit_.LineLength(count - 1) == 0 ? count - 1 : count;
}

const std::string& TwwRichEditStrings::Get(int index) const {
  if (Describing()) return inherited::Get(index);
  const bool exists = index >= 0 && index < edit_.LineCount();
  // The reference points at line_, so its text holds only until the next Get.
  return line_ = exists ? PlainTextOf(edit_.Extract(edit_.LineStart(index), edit_.LineLength(index))) : "";
}

void TwwRichEditStrings::Replace(int start, int length, const std::string& text) {
  TBusy busy(&edit_);
  Changing();
  edit_.SetSelection(start, length);
  edit_.ReplaceSelection(ToWide(text));
  Changed();
}

void TwwRichEditStrings::Put(int index, const std::string& text) {
  if (Describing()) return inherited::Put(index, text);
  if (index >= 0 && index < edit_.LineCount()) Replace(edit_.LineStart(index), edit_.LineLength(index), text);
}

void TwwRichEditStrings::Insert(int index, const std::string& text, TObject*) {
  if (Describing()) return inherited::Insert(index, text);
  // The last line has no break behind it, so a line added after it brings one in front: behind
  // "a", "b" goes in as "\r\nb".
  if (index >= 0 && index < edit_.LineCount())
    Replace(edit_.LineStart(index), 0, text + "\r\n");
  else if (index == edit_.LineCount() && edit_.LineLength(index - 1) > 0)
    Replace(edit_.TextLength(), 0, "\r\n" + text);
}

void TwwRichEditStrings::Delete(int index) {
  if (Describing()) return inherited::Delete(index);
  if (index < 0 || index >= edit_.LineCount()) return;
  const int start = edit_.LineStart(index);
  // Takes the line with its break. The last line has none, so the break before it stays, with an
  // empty line that Count leaves out.
  Replace(start, (index + 1 < edit_.LineCount() ? edit_.LineStart(index + 1) : edit_.TextLength()) - start, "");
}

void TwwRichEditStrings::Clear() { Describing() ? inherited::Clear() : edit_.Clear(); }

void TwwRichEditStrings::SetText(std::string_view text) {
  if (Describing()) return inherited::SetText(text);
  TBusy busy(&edit_);
  const TMeanwhile quiet(edit_.OnChange, TNotifyEvent());
  edit_.SetText(std::string(text));
}

void TwwRichEditStrings::AddStrings(const TStrings& other) {
  TBusy busy(&edit_);
  const TMeanwhile quiet(edit_.OnSelectionChange, TNotifyEvent());
  edit_.AsOneStep([&] { inherited::AddStrings(other); });
}

void TwwRichEditStrings::Assign(const TObject& source) {
  // Tested first, as such a source is a TStrings too and would lose its formats as plain text.
  if (auto* rich = dynamic_cast<const TwwRichEditStrings*>(&source)) return CopyRichEditContents(rich->edit_, edit_);
  auto* lines = dynamic_cast<const TStrings*>(&source);
  lines ? SetText(lines->Text()) : inherited::Assign(source);
}

void TwwRichEditStrings::LoadFromStream(TStream& stream) { edit_.LoadFromStream(stream); }
void TwwRichEditStrings::SaveToStream(TStream& stream) const { stream.WriteAll(edit_.StreamBytes()); }
void TwwRichEditStrings::SaveToFile(const std::string& name) const { WriteFile(name, edit_.StreamBytes()); }

void TwwRichEditStrings::LoadFromFile(const std::string& name) {
  TMemoryStream file(ReadFile(name));
  const std::u16string wide = IsRtf(file.Bytes()) ? u"" : Utf8ToWide(file.Bytes());
  // Fewer characters than bytes means that some took several bytes, and the way back to the same
  // bytes shows valid UTF-8: "é" is two bytes and one character. Plain ASCII has equal sizes and
  // goes through LoadFromStream.
  const bool unmarked_utf8 =
      wide.size() < file.Bytes().size() && !wide.starts_with(u'\uFEFF') && WideToUtf8(wide) == file.Bytes();
  unmarked_utf8 ? edit_.Load(RichTextOf(wide, edit_.DefFormat())) : LoadFromStream(file);
}

// --- TwwRichMemoryStream -----------------------------------------------------------------------------------

void TwwRichMemoryStream::Realloc(std::int64_t& capacity) {
  constexpr const char* no_memory = "Out of memory while expanding memory stream";
  if (capacity > std::numeric_limits<std::int32_t>::max()) throw EStreamError(no_memory);  // more than RTF is stored in
  // 1 becomes 131072 and 131073 becomes 262144; the caller's variable receives the rounded size.
  capacity = capacity > 0 ? (capacity + StepSize - 1) / StepSize * StepSize : 0;
  if (capacity == capacity_) return;
  const std::int64_t position = std::min(Position(), capacity);
  std::string block;
  try {
    // Memory is reserved before the stream is touched, so a failure here leaves its bytes,
    // position and capacity as they were.
    block.reserve(static_cast<std::size_t>(capacity));
  } catch (const std::bad_alloc&) {
    throw EStreamError(no_memory);
  }
  block.append(Bytes(), 0, static_cast<std::size_t>(capacity));
  SetBytes(std::move(block));
  SetPosition(position);
  capacity_ = capacity;
}

int TwwRichMemoryStream::Write(const void* buffer, int count) {
  if (std::int64_t needed = std::max(Position() + count, Size()); needed > capacity_) Realloc(needed);
  return TMemoryStream::Write(buffer, count);
}
