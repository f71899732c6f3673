// A tree's nodes in a stream. Integers have 4 bytes, the lowest first.
//
//   stream   the number of top nodes, and a node for each
//   node     the record's size, the record, ExtraText, ExtraText2, a node for each child, the flags
//   record   ImageIndex, SelectedIndex, StateIndex, OverlayIndex; a byte each for CheckKind, for Checked (bit 0) and
//            Grayed (bit 1), and for Expanded; 3 zero bytes; Data; the lengths of the two extra texts; the number of
//            children; a length byte and the first 255 characters of Text; as many zero bytes as the flags take
//   flags    only of a class that publishes Booleans: their number, and a byte for each
//
// In version 0 the flags stand first in their node.
#include <array>

#include "controls/graphic/base/common.h"
#include "controls/graphic/tree/tree_view.h"
#include "platform/core/meanwhile.h"
#include "platform/core/published.h"

namespace {

constexpr int FixedSize = 39, LongestText = 255;
constexpr int Deepest = 1000;  // levels; more would be a way to the end of the stack

[[noreturn]] void Damaged() { throw EReadError("Stream read error"); }

int ReadInteger(TStream& stream) { return stream.ReadValue<std::int32_t>(); }
void WriteInteger(TStream& stream, std::int64_t value) { stream.WriteValue(static_cast<std::int32_t>(value)); }

// Answers a count that was read, unless it is damaged: each of the things takes at least a byte in what is left of
// `whole`.
int Plausible(int count, TStream& whole) {
  if (count < 0 || count > whole.Size() - whole.Position()) Damaged();
  return count;
}

}  // namespace

int TfcTreeNode::GetRecordSize() const {
  const int flags = static_cast<int>(fcGetBooleanPropNames(*this).size());
  return StoredSize + (flags ? 4 + flags : 0);
}

void TfcTreeNode::WriteData(TStream& stream) const {
  const std::string text = text_.substr(0, LongestText);
  const int filler = GetRecordSize() - StoredSize;
  WriteInteger(stream, FixedSize + std::ssize(text) + filler);
  for (int index : {image_, selected_image_, state_image_, overlay_}) WriteInteger(stream, index);
  for (int byte : {int{check_kind_}, checked_ | grayed_ << 1, int{Expanded()}, 0, 0, 0})
    stream.WriteValue(static_cast<std::uint8_t>(byte));
  WriteInteger(stream, data_);
  WriteInteger(stream, std::ssize(ExtraText));
  WriteInteger(stream, std::ssize(ExtraText2));
  WriteInteger(stream, Count());
  stream.WriteValue(static_cast<std::uint8_t>(text.size()));
  stream.WriteAll(text + std::string(static_cast<std::size_t>(filler), '\0') + ExtraText + ExtraText2);
  for (const TfcTreeNode* child = GetFirstChild(); child; child = child->GetNextSibling()) child->WriteData(stream);
  if (!filler) return;
  const auto flags = fcGetBooleanPropNames(*this);
  WriteInteger(stream, std::ssize(flags));
  for (std::string_view name : flags) stream.WriteValue(static_cast<std::uint8_t>(fcGetOrdProp(*this, name)));
}

void TfcTreeNode::ReadFlags(TStream& stream) {
  const auto names = fcGetBooleanPropNames(*this);
  const std::string flags = stream.ReadBytes(ReadInteger(stream));
  if (flags.size() > names.size())
    throw EStringListError("List index out of bounds (" + std::to_string(names.size()) + ")");
  for (std::size_t i = 0; i < flags.size(); ++i) fcSetOrdProp(*this, names[i], flags[i] != 0);
}

void TfcTreeNode::ReadData(TStream& stream) {
  const TBusy busy(&TreeView());
  const TfcNodeRef kept = this;
  const int flags_size = GetRecordSize() - StoredSize, version = TreeView().StreamVersion();
  if (Level() > Deepest) Damaged();
  if (version == 0 && flags_size) ReadFlags(stream);

  stored_record_size_ = ReadInteger(stream);
  TMemoryStream record(stream.ReadBytes(stored_record_size_));
  const auto [image, selected_image, state_image, overlay] = record.ReadValue<std::array<std::int32_t, 4>>();
  const auto bytes = record.ReadValue<std::array<std::uint8_t, 6>>();
  const auto [data, extra_size, extra2_size, children] = record.ReadValue<std::array<std::int32_t, 4>>();
  const std::string text = record.ReadBytes(record.ReadValue<std::uint8_t>());
  const std::int64_t filler = record.Size() - record.Position();
  if (bytes[0] > ckRadioButton) Damaged();
  ExtraText = stream.ReadBytes(extra_size);
  ExtraText2 = stream.ReadBytes(extra2_size);

  SetText(text);
  SetImageIndex(image);
  SetSelectedIndex(selected_image);
  SetStateIndex(state_image);
  SetOverlayIndex(overlay);
  SetData(data);
  SetCheckKind(static_cast<TfcNodeCheckKind>(bytes[0]));
  SetChecked(bytes[1] & 1);
  SetGrayed(bytes[1] & 2);
  for (int left = Plausible(children, stream); left > 0; --left) owner_.AddChild(this, "")->ReadData(stream);
  if (TreeView().StreamExpandedNode()) SetExpanded(bytes[2]);

  if (version == 0 || !filler) return;
  TMemoryStream flags(stream.ReadBytes(filler));
  if (flags_size && filler >= flags_size) ReadFlags(flags);
}

void TfcTreeNodes::WriteData(TStream& stream) const {
  owner_.SetStreamVersion(1);
  WriteInteger(stream, owner_.LastItem() ? TfcTreeNode::Of(owner_.LastItem())->Index() + 1 : 0);
  for (const TfcTreeNode* node = GetFirstNode(); node; node = node->GetNextSibling()) node->WriteData(stream);
}

void TfcTreeNodes::ReadData(TStream& stream) {
  const TfcNodesUpdate update(*this);
  Clear();
  {
    const TMeanwhile sort_afterwards(reading_, true);
    const int count = ReadInteger(stream);
    for (int left = Plausible(count, stream); left > 0; --left) Add(nullptr, "")->ReadData(stream);
  }
  owner_.SetStreamVersion(1);
  if (owner_.SortsByText() || owner_.SortsByData()) owner_.AlphaSort();
}
