#include "controls/themed/base/wide_strings.h"

#include <algorithm>
#include <limits>

#include "controls/themed/base/stream_tools.h"
#include "controls/themed/base/string_tools.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/text.h"

using namespace themed;

PUBLISHED(TElWideStrings) {}
PUBLISHED(TElSortableWideStrings) {}
PUBLISHED(TElWideStringList) {}

PUBLISHED(TElWideStringArray) {
  PROPERTY(StoreAssociatedData);
  EVENT(OnChanging);
  EVENT(OnChange);
}

namespace {

constexpr std::string_view LittleEndian = "\xFF\xFE", BigEndian = "\xFE\xFF";
constexpr int NoEnd = std::numeric_limits<int>::max();

std::u16string TextOfFile(std::string_view bytes) {
  if (!bytes.starts_with(LittleEndian) && !bytes.starts_with(BigEndian)) return ToWide(bytes);
  std::u16string text = WideOfBytes(bytes.substr(2));
  if (bytes.starts_with(BigEndian))
    for (char16_t& unit : text) unit = static_cast<char16_t>(unit << 8 | unit >> 8);
  return text;
}

template <class F>
int FirstIndex(int count, F fits) {
  for (int i = 0; i < count; ++i)
    if (fits(i)) return i;
  return -1;
}

}  // namespace

// --- TElWideStrings --------------------------------------------------------------------------------------------------

void TElWideStrings::Error(std::string_view message, int data) { throw EStringListError(Format(message, data)); }

void TElWideStrings::BeginUpdate() {
  if (updating_ == 0) SetUpdateState(true);
  ++updating_;
}

void TElWideStrings::EndUpdate() {
  if (--updating_ == 0) SetUpdateState(false);
}

void TElWideStrings::InOneUpdate(const std::function<void()>& change) {
  BeginUpdate();
  try {
    change();
  } catch (...) {
    Quietly([&] { EndUpdate(); });
    throw;
  }
  EndUpdate();
}

void TElWideStrings::Put(int index, Str text) {
  TObject* object = GetObject(index);
  Delete(index);
  InsertObject(index, text, object);
}

int TElWideStrings::Add(Str text) {
  const int index = Count();
  Insert(index, text);
  return index;
}

int TElWideStrings::AddObject(Str text, TObject* object) {
  const int index = Add(text);
  PutObject(index, object);
  return index;
}

void TElWideStrings::AddStrings(const TElWideStrings& source) {
  InOneUpdate([&] {
    for (int i = 0, count = source.Count(); i < count; ++i) AddObject(source[i], source.GetObject(i));
  });
}

void TElWideStrings::InsertObject(int index, Str text, TObject* object) {
  Insert(index, text);
  PutObject(index, object);
}

void TElWideStrings::Exchange(int a, int b) {
  const std::u16string text = Get(a);
  TObject* object = GetObject(a);
  InOneUpdate([&] {
    Put(a, Get(b)), PutObject(a, GetObject(b));
    Put(b, text), PutObject(b, object);
  });
}

void TElWideStrings::Move(int from, int to) {
  if (from == to) return;
  const std::u16string text = Get(from);
  TObject* object = GetObject(from);
  InOneUpdate([&] {
    Delete(from);
    try {
      InsertObject(to, text, object);
    } catch (const Exception&) {  // a wrong place, or a sorted list: the text must not get lost
      Quietly([&] { InsertObject(from, text, object), from = -1; });
      if (from >= 0) AddObject(text, object);
      throw;
    }
  });
}

void TElWideStrings::Assign(const TObject& source) {
  if (&source == this) return;
  if (auto* wide = dynamic_cast<const TElWideStrings*>(&source))
    return InOneUpdate([&] { Clear(), AddStrings(*wide); });
  auto* narrow = dynamic_cast<const TStrings*>(&source);
  if (!narrow) return inherited::Assign(source);
  InOneUpdate([&] {
    Clear();
    for (int i = 0; i < narrow->Count(); ++i) AddObject(ToWide(narrow->Get(i)), narrow->Object(i));
  });
}

bool TElWideStrings::AssignTo(TObject& target) const {
  auto* lines = dynamic_cast<TStrings*>(&target);
  const auto narrow = ToNarrow(GetTextStr());
  if (!lines || !narrow) return false;  // what Windows-1252 lacks is refused, never changed
  TStringsUpdate update(*lines);
  lines->Clear();
  for (int i = 0; i < Count(); ++i) lines->Add(*ToNarrow(Get(i)), GetObject(i));
  return true;
}

int TElWideStrings::IndexOf(Str text) const {
  return FirstIndex(Count(), [&](int i) { return CompareWide(Get(i), text) == 0; });
}

int TElWideStrings::IndexOfObject(const TObject* object) const {
  return FirstIndex(Count(), [&](int i) { return GetObject(i) == object; });
}

int TElWideStrings::IndexOfName(std::u16string_view name) const {
  return FirstIndex(Count(), [&](int i) {
    const std::u16string text = Get(i);
    return text.find(u'=') == name.size() && text.starts_with(name);
  });
}

std::u16string TElWideStrings::Values(std::u16string_view name) const {
  const int index = IndexOfName(name);
  return index < 0 ? u"" : Get(index).substr(name.size() + 1);
}

bool TElWideStrings::Equals(const TElWideStrings& other) const {
  return Count() == other.Count() && FirstIndex(Count(), [&](int i) { return Get(i) != other[i]; }) < 0;
}

std::u16string TElWideStrings::GetTextStr() const {
  std::u16string all;
  for (int i = 0; i < Count(); ++i) (all += Get(i)) += u"\r\n";
  return all;
}

void TElWideStrings::SetTextStr(std::u16string_view text) {
  InOneUpdate([&] {
    for (Clear(); !text.empty();) {
      const std::u16string line(text.substr(0, text.find_first_of(u"\r\n")));
      Add(line);
      text.remove_prefix(line.size());
      if (text.starts_with(u'\r')) text.remove_prefix(1);
      if (text.starts_with(u'\n')) text.remove_prefix(1);
    }
  });
}

std::unique_ptr<char16_t[]> TElWideStrings::GetText() const {
  const std::u16string text = GetTextStr();
  auto buffer = std::make_unique<char16_t[]>(text.size() + 1);
  StoreWideStr(buffer.get(), text);
  return buffer;
}

void TElWideStrings::SetText(const char16_t* buffer) { SetTextStr(WideBufferToStr(buffer)); }

void TElWideStrings::LoadFromStream(TStream& stream) {
  InOneUpdate([&] {
    Clear();
    if (stream.Position() > stream.Size()) throw Exception(InvalidStringHeader);
    const std::string bytes = stream.ReadRest();
    SetTextStr(SaveUnicode ? WideOfBytes(bytes) : TextOfFile(bytes));
  });
}

void TElWideStrings::SaveToStream(TStream& stream) const {
  const std::u16string text = GetTextStr();
  const auto narrow = ToNarrow(text);
  const bool plain = narrow && !narrow->starts_with(LittleEndian) && !narrow->starts_with(BigEndian);
  if (plain && !SaveUnicode) return stream.WriteAll(*narrow);
  stream.WriteAll(LittleEndian);
  stream.WriteAll(BytesOfWide(text));
}

void TElWideStrings::LoadFromFile(const std::string& name) {
  TMemoryStream stream(ReadFile(name));
  LoadFromStream(stream);
}

void TElWideStrings::SaveToFile(const std::string& name) const {
  TMemoryStream stream;
  SaveToStream(stream);
  WriteFile(name, stream.Bytes());
}

void TElWideStrings::ReadData(const TValue& list) {
  auto is_text = [](const TValue& one) { return one.Kind == TValue::Text || one.Kind == TValue::WideText; };
  if (list.Kind != TValue::List || !std::ranges::all_of(list.AsList, is_text))
    throw EReadError("Error while reading wide strings list");
  InOneUpdate([&] {
    Clear();
    for (const TValue& one : list.AsList) Add(one.Kind == TValue::Text ? ToWide(one.AsText) : one.AsWideText);
  });
}

TValue TElWideStrings::WriteData() const {
  TValue list;
  list.Kind = TValue::List;
  for (int i = 0; i < Count(); ++i) list.AsList.emplace_back(Get(i));
  return list;
}

// --- Sorting ---------------------------------------------------------------------------------------------------------

void TElSortableWideStrings::Changing() {
  if (!Updating()) TriggerChanging();
}

void TElSortableWideStrings::Changed() {
  if (!Updating()) TriggerChange();
}

void TElSortableWideStrings::CheckIndex(int index, int end) {
  if (index < 0 || index >= end) Error("List index out of bounds (%d)", index);
}

void TElSortableWideStrings::RefuseWhenSorted() const {
  if (sorted_) Error("Operation not allowed on sorted string list", 0);
}

void TElSortableWideStrings::SetSorted(bool value) {
  if (value) Sort();
  sorted_ = value;
}

int TElSortableWideStrings::Add(Str text) {
  int index = Count();
  if (sorted_ && Find(text, index)) {
    if (Duplicates == dupIgnore) return index;
    if (Duplicates == dupError) Error("String list does not allow duplicates", 0);
  }
  InsertItem(index, text);
  return index;
}

void TElSortableWideStrings::Insert(int index, Str text) {
  RefuseWhenSorted();
  CheckIndex(index, NoEnd);
  InsertItem(index, text);
}

int TElSortableWideStrings::IndexOf(Str text) const {
  int index = 0;
  return !sorted_ ? inherited::IndexOf(text) : Find(text, index) ? index : -1;
}

bool TElSortableWideStrings::Find(Str text, int& index) const {
  bool found = false;
  index = 0;
  for (int last = Count() - 1; index <= last;) {
    const int middle = (index + last) / 2, order = CompareWide(Get(middle), text);
    order < 0 ? index = middle + 1 : last = middle - 1;
    if (order == 0) found = true;
    if (order == 0 && Duplicates != dupAccept) index = middle;
  }
  return found;
}

void TElSortableWideStrings::Sort() {
  SortBy([this](int a, int b) { return CompareWide(Get(a), Get(b)); });
}

void TElSortableWideStrings::SortBy(const std::function<int(int, int)>& compare) {
  if (sorted_ || Count() < 2) return;
  Changing();
  QuickSort(0, Count() - 1, compare);
  Changed();
}

// In place, since a comparison of the caller's looks at the list by index. The scans stay inside even when it
// contradicts itself.
void TElSortableWideStrings::QuickSort(int left, int right, const std::function<int(int, int)>& compare) {
  while (left < right) {
    int low = left, high = right, pivot = (left + right) / 2;
    while (low <= high) {
      while (low < right && compare(low, pivot) < 0) ++low;
      while (high > left && compare(high, pivot) > 0) --high;
      if (low > high) break;
      ExchangeItems(low, high);
      pivot = pivot == low ? high : pivot == high ? low : pivot;
      ++low, --high;
    }
    QuickSort(left, high, compare);
    left = low;
  }
}

// --- TElWideStringList -----------------------------------------------------------------------------------------------

std::u16string TElWideStringList::Get(int index) const {
  CheckIndex(index, Count());
  return items_[index].Text;
}

TObject* TElWideStringList::GetObject(int index) const {
  CheckIndex(index, Count());
  return items_[index].Object;
}

void TElWideStringList::ChangingAt(int index, int beyond) {
  CheckIndex(index, Count() + beyond);
  Changing();
  CheckIndex(index, Count() + beyond);  // the handler may have changed the list
}

void TElWideStringList::Put(int index, Str text) {
  RefuseWhenSorted();
  ChangingAt(index);
  items_[index].Text = text;
  Changed();
}

void TElWideStringList::PutObject(int index, TObject* object) {
  ChangingAt(index);
  items_[index].Object = object;
  Changed();
}

void TElWideStringList::InsertItem(int index, Str text) {
  ChangingAt(index, 1);
  if (Count() == capacity_) SetCapacity(GrownCapacity(capacity_));
  items_.insert(items_.begin() + index, {text});
  Changed();
}

void TElWideStringList::Delete(int index) {
  ChangingAt(index);
  items_.erase(items_.begin() + index);
  Changed();
}

void TElWideStringList::Clear() {
  if (items_.empty()) return;
  Changing();
  items_.clear();
  capacity_ = 0;
  Changed();
}

void TElWideStringList::Exchange(int a, int b) {
  CheckIndex(a, Count());
  ChangingAt(b);
  ExchangeItems(a, b);
  Changed();
}

void TElWideStringList::ExchangeItems(int a, int b) { std::swap(items_.at(a), items_.at(b)); }

void TElWideStringList::SetCapacity(int capacity) {
  capacity_ = std::max(capacity, Count());
  items_.reserve(capacity_);
}

void TElWideStringList::CustomSort(TElWideStringListSortCompare compare) {
  SortBy([&](int a, int b) { return compare(*this, a, b); });
}

// --- TElWideStringArray ----------------------------------------------------------------------------------------------

TElWideStringArray::TElWideStringArray() {
  items_.OnDelete = [](TObject*, void* item) { delete static_cast<TItem*>(item); };
}

const TElWideStringArray::TItem* TElWideStringArray::ItemAt(int index) const {
  CheckIndex(index, NoEnd);
  return static_cast<TItem*>(items_[index]);
}

TElWideStringArray::TItem& TElWideStringArray::ItemFor(int index) {
  if (!items_[index]) {
    items_.Put(index, nullptr);  // makes the place, or raises before there is anything to lose
    items_.Put(index, new TItem);
  }
  return *static_cast<TItem*>(items_[index]);
}

std::u16string TElWideStringArray::Get(int index) const { return ItemAt(index) ? ItemAt(index)->Text : u""; }
std::uintptr_t TElWideStringArray::Data(int index) const { return ItemAt(index) ? ItemAt(index)->Data : 0; }

void TElWideStringArray::Put(int index, Str text) {
  RefuseWhenSorted();
  PutStringData(index, text, Data(index));
}

void TElWideStringArray::PutStringData(int index, Str text, std::uintptr_t data) {
  RefuseWhenSorted();
  CheckIndex(index, NoEnd);
  Changing();
  ItemFor(index) = {text, data};
  Changed();
}

int TElWideStringArray::AddStringData(Str text, std::uintptr_t data) {
  Changing();
  const int index = Count();
  items_.Insert(index, new TItem{text, data});
  Changed();
  return index;
}

void TElWideStringArray::PutObject(int index, TObject* object) {
  CheckIndex(index, NoEnd);
  Changing();
  ItemFor(index).Data = reinterpret_cast<std::uintptr_t>(object);
  Changed();
}

void TElWideStringArray::InsertItem(int index, Str text) {
  Changing();
  items_.Insert(index, nullptr);
  ItemFor(index).Text = text;
  Changed();
}

void TElWideStringArray::Delete(int index) {
  Changing();
  items_.Delete(index);
  Changed();
}

void TElWideStringArray::Clear() {
  if (Count() == 0) return;
  Changing();
  items_.Clear();
  Changed();
}

void TElWideStringArray::Exchange(int a, int b) {
  CheckIndex(a, NoEnd), CheckIndex(b, NoEnd);
  Changing();
  ExchangeItems(a, b);
  Changed();
}

void TElWideStringArray::SaveToBinaryStream(TStream& stream) const {
  TMemoryStream all;  // so that a full disk raises
  all.WriteValue<std::uint8_t>(store_data_);
  all.WriteValue<std::int32_t>(Count());
  for (int i = 0; i < Count(); ++i) {
    WriteWideStringToStream(all, Get(i));
    if (store_data_) all.WriteValue(static_cast<std::uint32_t>(Data(i)));
  }
  stream.WriteAll(all.Bytes());
}

void TElWideStringArray::LoadFromBinaryStream(TStream& stream) {
  const bool with_data = stream.ReadValue<std::uint8_t>();
  std::vector<TItem> read;
  for (auto left = stream.ReadValue<std::uint32_t>(); left > 0; --left) {
    TItem& item = read.emplace_back();
    if (!ReadWideStringFromStream(stream, item.Text)) throw EReadError(InvalidStringHeader);
    if (with_data) item.Data = stream.ReadValue<std::uint32_t>();
  }
  InOneUpdate([&] {
    for (const TItem& item : read) AddStringData(item.Text, item.Data);
  });
}
