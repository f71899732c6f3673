// How components end, and how descriptions are written and read.
#include <gtest/gtest.h>

#include "platform/core/description.h"
#include "platform/core/format.h"
#include "platform/core/published.h"
#include "platform/core/resources.h"
#include "platform/core/stream.h"
#include "platform/core/strings.h"

namespace {

enum TGait { gtWalk, gtTrot, gtCanter };
ENUM_NAMES(TGait, gtWalk, gtTrot, gtCanter)

class TBridle : public TPersistent {
  CLASS_OF(TBridle, TPersistent)
 public:
  int Size() const { return size_; }
  void SetSize(int size) { size_ = size; }

 private:
  int size_ = 1;
};
PUBLISHED(TBridle) { PROPERTY(Size, 1); }

class THorse : public TComponent {
  CLASS_OF(THorse, TComponent)
 public:
  using TComponent::TComponent;
  std::string Call() const { return call_; }
  void SetCall(const std::string& call) { call_ = call; }
  std::u16string Origin() const { return origin_; }
  void SetOrigin(const std::u16string& origin) { origin_ = origin; }
  double Height() const { return height_; }
  void SetHeight(double height) { height_ = height; }
  bool Pony() const { return pony_; }
  void SetPony(bool pony) { pony_ = pony; }
  TSet<TGait> Gaits() const { return gaits_; }
  void SetGaits(TSet<TGait> gaits) { gaits_ = gaits; }
  TGait Best() const { return best_; }
  void SetBest(TGait best) { best_ = best; }
  THorse* Friend() const { return friend_; }
  void SetFriend(THorse* other) { friend_ = other; }
  TBridle& Bridle() { return bridle_; }
  TStrings& Notes() { return notes_; }
  TNotifyEvent OnNeigh;

  // What it does when it hears that it ends.
  TNotifyEvent AtEnd;
  std::string* log = nullptr;
  void BeforeDestruction() override {
    if (log) *log += Name() + " ";
    AtEnd(this);
  }
  void Notification(TComponent* component, TOperation operation) override {
    inherited::Notification(component, operation);
    if (log && operation == opRemove) *log += Name() + "-" + component->Name() + " ";
  }

  void SetParentComponent(TComponent* parent) override { parent_ = parent; }
  TComponent* ParentComponent() const override { return parent_; }

 private:
  std::string call_;
  std::u16string origin_;
  double height_ = 0;
  bool pony_ = false;
  TSet<TGait> gaits_;
  TGait best_ = gtWalk;
  THorse* friend_ = nullptr;
  TBridle bridle_;
  TStringList notes_;
  TComponent* parent_ = nullptr;
};
PUBLISHED(THorse) {
  PROPERTY(Call, "");
  PROPERTY(Origin, std::u16string());
  PROPERTY(Height, 0.0);
  PROPERTY(Pony, false);
  PROPERTY(Gaits, 0);
  PROPERTY(Best, gtWalk);
  PROPERTY(Friend);
  OBJECT(Bridle);
  OBJECT(Notes);
  EVENT(OnNeigh);
}

class TStable : public THorse {
  CLASS_OF(TStable, THorse)
 public:
  using THorse::THorse;
  THorse* Ace = nullptr;
  int heard = 0;
  void Hear(TObject*) { ++heard; }
};
PUBLISHED(TStable) {
  COMPONENTS(Ace);
  HANDLERS(Hear);
}

THorse* Add(TComponent* owner, const std::string& name, std::string* log) {
  auto* horse = new THorse(owner);
  horse->SetName(name);
  horse->log = log;
  return horse;
}

TEST(Component, FreedAgainWhileItEndsEndsOnce) {
  std::string log;
  THorse* owner = Add(nullptr, "owner", &log);
  THorse* one = Add(owner, "one", &log);
  THorse* other = Add(owner, "other", &log);
  owner->AtEnd = [&](TObject*) { owner->Free(); };
  one->AtEnd = [&](TObject*) { one->Free(), owner->Free(), other->Free(); };  // it may also take a neighbour along
  const TRef<THorse> gone(owner), neighbour(other);
  owner->Free();
  EXPECT_FALSE(gone);
  EXPECT_FALSE(neighbour);
  EXPECT_EQ(log, "owner one other one-other owner-other ");
}

TEST(Component, ARefusedEndChangesNothing) {
  std::string log;
  TOwned<THorse> owner(Add(nullptr, "owner", &log));
  Add(owner.get(), "one", &log);
  THorse* busy = Add(owner.get(), "busy", &log);
  busy->AtEnd = [](TObject*) { throw EInvalidOperation("not now"); };
  const TRef<THorse> alive(owner.get());
  EXPECT_THROW(owner->Free(), EInvalidOperation);
  EXPECT_TRUE(alive);
  EXPECT_FALSE(owner->Is(csDestroying));
  EXPECT_EQ(owner->Components().size(), 2u);
  EXPECT_FALSE(owner->FindComponent("one")->Is(csDestroying));
  busy->AtEnd = nullptr;
}

TEST(Component, ListenersHearOfTheEndOnce) {
  std::string log;
  TOwned<THorse> listener(Add(nullptr, "listener", &log));
  THorse* owner = Add(nullptr, "owner", &log);
  THorse* one = Add(owner, "one", &log);
  one->FreeNotification(listener.get());
  owner->FreeNotification(listener.get());
  owner->Free();
  EXPECT_EQ(log, "owner one listener-one listener-owner ");
}

constexpr char Stable[] =
    "TStable Stable\n"
    "  THorse Ace Call=\"Fl\xFC"
    "gel \\\"A\\\"\\x0D\\tx\" Height=1.63 Pony=yes Gaits=[gtWalk gtCanter] Best=gtTrot "
    "Friend=Bess Bridle.Size=4 Notes=(\"First\" \"Second\") OnNeigh=Hear\n"
    "    THorse Bess Origin=\"Pozna\\u0144 \x80\"\n";

void ExpectStable(TStable& stable) {
  ASSERT_TRUE(stable.Ace);
  auto* bess = dynamic_cast<THorse*>(stable.FindComponent("Bess"));
  EXPECT_EQ(stable.Ace->Call(),
            "Fl\xFC"
            "gel \"A\"\r\tx");
  EXPECT_EQ(stable.Ace->Height(), 1.63);
  EXPECT_TRUE(stable.Ace->Pony());
  EXPECT_EQ(stable.Ace->Gaits(), (TSet<TGait>{gtWalk, gtCanter}));
  EXPECT_EQ(stable.Ace->Best(), gtTrot);
  EXPECT_EQ(stable.Ace->Friend(), bess);
  EXPECT_EQ(stable.Ace->Bridle().Size(), 4);
  EXPECT_EQ(stable.Ace->Notes().Text(), "First\r\nSecond\r\n");
  stable.Ace->OnNeigh(nullptr);
  EXPECT_EQ(stable.heard, 1);
  EXPECT_EQ(bess->Origin(), u"Pozna\u0144 \u20AC");
  EXPECT_EQ(bess->ParentComponent(), stable.Ace);
}

TEST(Description, TextAndBinaryReadBackWhatTheyWrite) {
  TOwned<TStable> first(new TStable(nullptr)), second(new TStable(nullptr)), third(new TStable(nullptr));
  ReadDescription(*first, Stable);
  ExpectStable(*first);
  EXPECT_EQ(WriteDescription(*first).substr(0, 60), std::string(Stable).substr(0, 60));

  ReadDescription(*second, WriteDescription(*first));
  ExpectStable(*second);

  TMemoryStream stream;
  WriteComponent(stream, *second);
  stream.SetPosition(0);
  ReadComponent(stream, *third);
  ExpectStable(*third);
}

TEST(Description, AComponentNeedsNoName) {
  TOwned<TStable> stable(new TStable(nullptr)), copy(new TStable(nullptr));
  Add(stable.get(), "", nullptr)->SetHeight(1.5);
  ReadDescription(*copy, WriteDescription(*stable));
  ASSERT_EQ(copy->Components().size(), 1u);
  EXPECT_EQ(static_cast<THorse*>(copy->Components()[0])->Height(), 1.5);
}

TEST(Description, ALayoutKeepsHandlersAndPartsOfOtherForms) {
  TOwned<TStable> form(new TStable(nullptr));
  ReadDescription(*form, "TStable MainForm\n  THorse Ace\n");
  TOwned<THorse> layout(Add(nullptr, "Layout", nullptr)), copy(Add(nullptr, "Copy", nullptr));
  THorse* item = Add(layout.get(), "Item", nullptr);
  item->OnNeigh = {form.get(), &TStable::Hear};
  item->SetFriend(form->Ace);
  TMemoryStream stream;
  WriteComponent(stream, *layout);
  stream.SetPosition(0);
  ReadComponent(stream, *copy);
  auto* read = dynamic_cast<THorse*>(copy->FindComponent("Item"));
  ASSERT_TRUE(read);
  read->OnNeigh(nullptr);
  EXPECT_EQ(form->heard, 1);
  EXPECT_EQ(read->Friend(), form->Ace);
  EXPECT_EQ(copy->Name(), "Copy");
}

TEST(Description, TellsWhichReferencesWaitForAnotherForm) {
  TOwned<TStable> first(new TStable(nullptr)), second(new TStable(nullptr));
  ReadDescription(*first,
                  "TStable First Friend=Second.Ace\n  THorse Ace Friend=Second.Ace\n  THorse Bess Friend=Aec\n");
  EXPECT_EQ(WaitingReferences(), (std::vector<std::string>{"First.Friend=Second.Ace", "First.Ace.Friend=Second.Ace",
                                                           "First.Bess.Friend=Aec"}));
  ReadDescription(*second, "TStable Second\n  THorse Ace\n");
  EXPECT_EQ(WaitingReferences(), std::vector<std::string>{"First.Bess.Friend=Aec"});
  EXPECT_EQ(first->Friend(), second->Ace);
  first.reset();
  EXPECT_TRUE(WaitingReferences().empty());
}

TEST(Description, FormsAreCompiledIn) {
  static const TResource forms[] = {{"FORM", "stable", "# A stable.\r\n\r\nTStable Stable Call=\"Fl\xC3\xBCgel\"\r\n"},
                                    {"FORM", "horse", "THorse Horse Height=2"}};
  AddResources(forms);
  TOwned<TStable> stable(new TStable(nullptr));
  EXPECT_TRUE(ReadDescriptionOf(*stable));
  EXPECT_EQ(stable->Call(), "Fl\xFCgel");
  EXPECT_EQ(stable->Height(), 2);  // its ancestor's
  TOwned<TComponent> plain(new TComponent(nullptr));
  EXPECT_FALSE(ReadDescriptionOf(*plain));
}

class TFoal : public THorse {
  CLASS_OF(TFoal, THorse)
 public:
  using THorse::THorse;
};
PUBLISHED(TFoal) {}

TEST(Description, AnAddedOneNeedsItsTextNoLonger) {
  std::string text = "TFoal Foal Height=0.75";
  AddDescription("TFoal", text);
  text.assign(text.size(), '?');
  TOwned<TFoal> foal(new TFoal(nullptr));
  EXPECT_TRUE(ReadDescriptionOf(*foal));
  EXPECT_EQ(foal->Height(), 0.75);
}

TEST(Description, AWindowMayHaveASecondOneOfAKind) {
  TOwned<TFoal> owner(new TFoal(nullptr));
  for (const char* name : {"Foal", "Foal_1", "Foal_2"}) {
    auto* foal = new TFoal(owner.get());
    ReadDescription(*foal, "TFoal Foal");
    EXPECT_EQ(foal->Name(), name);
  }
}

// Every cut and every changed byte of a stream is either read or refused; nothing crashes or eats the memory.
TEST(Description, DamagedStreamsAreRefused) {
  TOwned<TStable> stable(new TStable(nullptr));
  ReadDescription(*stable, Stable);
  TMemoryStream stream;
  WriteComponent(stream, *stable);
  const std::string whole = stream.Bytes();
  const auto read = [](std::string bytes) {
    TOwned<TStable> copy(new TStable(nullptr));
    TMemoryStream damaged(std::move(bytes));
    ReadComponent(damaged, *copy);
  };
  for (std::size_t length = 0; length < whole.size(); ++length)
    EXPECT_THROW(read(whole.substr(0, length)), EReadError) << length;
  for (std::size_t i = 0; i < whole.size(); ++i) {
    for (int value : {0, 1, 12, 14, 18, 255}) {
      std::string damaged = whole;
      damaged[i] = static_cast<char>(value);
      try {
        read(damaged);
      } catch (const Exception&) {
      }
    }
  }
}

TEST(Description, EveryKindOfStoredValueIsReadToItsEnd) {
  using namespace std::string_literals;
  const struct {
    std::string Bytes;
    TValue Value;
  } cases[] = {
      {"\x02\xFE"s, -2},
      {"\x03\x00\x80"s, -32768},
      {"\x04\x01\x00\x00\x01"s, 0x1000001},
      {"\x05\x00\x00\x00\x00\x00\x00\x00\xC0\x00\xC0"s, -3.0},
      {"\x0F\x00\x00\xC0\x3F"s, 1.5},
      {"\x10\x10\x27\x00\x00\x00\x00\x00\x00"s, 1.0},
      {"\x12\x01\x00\x00\x00\xAC\x20"s, u"\u20AC"s},
      {"\x14\x02\x00\x00\x00\xC3\xBC"s, "\xFC"s},
      {"\x13\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x7F"s, std::numeric_limits<std::int64_t>::max()},
      {"\x0E\x02\x07\x01\x01"
       "A\x0B\x01x\x00\x00\x01\x00\x00"s,
       {}},  // two items, the first with an index
      {"\x0D"s, {}},
  };
  for (const auto& one : cases) {
    TMemoryStream stream(one.Bytes + "!");
    EXPECT_EQ(ReadStreamValue(stream), one.Value) << int{one.Bytes[0]};
    EXPECT_EQ(stream.ReadRest(), "!") << int{one.Bytes[0]};
  }
  for (double value : {0.0, -0.1, 1e300, 1e-300, 123456789.125}) {
    TMemoryStream stream;
    WriteStreamValue(stream, value);
    stream.SetPosition(0);
    EXPECT_EQ(ReadStreamValue(stream).AsFloat, value);
  }
}

}  // namespace
