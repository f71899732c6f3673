#pragma once

#include "platform/core/stream.h"
#include "platform/core/strings.h"

class TwwCustomRichEdit;

// The lines of a rich edit as they are shown, wrapped, without an empty last one. A character outside Windows-1252
// reads as "?": to keep a text whole, move it with the streams.
class TwwRichEditStrings : public TStrings {
  CLASS_OF(TwwRichEditStrings, TStrings)
 public:
  explicit TwwRichEditStrings(TwwCustomRichEdit& edit) : edit_(edit) {}

  // Where there is no such line, Get answers an empty one and the others do nothing. Insert also works behind a last
  // line that is not empty.
  int Count() const override;
  const std::string& Get(int index) const override;
  TObject* Object(int) const override { return nullptr; }
  void Put(int index, const std::string& text) override;
  void PutObject(int, TObject*) override {}
  void Insert(int index, const std::string& text, TObject* object = nullptr) override;
  void Delete(int index) override;
  void Clear() override;

  void SetText(std::string_view text) override;     // plain
  void AddStrings(const TStrings& other) override;  // without OnSelectionChange
  void Assign(const TObject& source) override;      // the lines of a rich edit with their formats

  // RTF, or with the edit's PlainText only the characters: in Windows-1252 where all have a place there, else in UTF-8
  // behind its mark. What is no RTF is loaded as plain text, and a file may be UTF-8 without the mark. A file that
  // cannot be written stays as it was.
  void LoadFromStream(TStream& stream) override;
  void SaveToStream(TStream& stream) const override;
  void LoadFromFile(const std::string& name) override;
  void SaveToFile(const std::string& name) const override;

  // What a description gave while the edit was being read; it waits here until its font is known.
  std::string TakeDescribed();

 private:
  bool Describing() const;
  void Replace(int start, int length, const std::string& text);

  TwwCustomRichEdit& edit_;
  mutable std::string line_;
};

// Memory for RTF with pictures: it grows in large steps.
class TwwRichMemoryStream : public TMemoryStream {
 public:
  static constexpr std::int64_t StepSize = 128 * 1024;

  std::int64_t Capacity() const { return capacity_; }
  void Realloc(std::int64_t& capacity);  // rounds it up to whole steps; 0 empties the stream. Raises EStreamError
  int Write(const void* buffer, int count) override;

 private:
  std::int64_t capacity_ = 0;
};
