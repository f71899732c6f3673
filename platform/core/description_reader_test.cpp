#include <gtest/gtest.h>

#include "platform/core/description.h"
#include "platform/core/published.h"
#include "platform/core/stream.h"
#include "platform/core/utf8.h"

using namespace std::string_literals;

namespace {

// Still reads what an older layout of its properties had.
class TRenovated : public TComponent {
  CLASS_OF(TRenovated, TComponent)
 public:
  TRenovated() : TComponent(nullptr) { SetName("Old"); }
  bool ReadUnpublished(std::string_view name, const TValue&) override {
    (log += name) += ' ';
    if (name == "Data" || name == "Frame.Data" || name == "Rim") throw EConvertError("bad");
    return name == "Frame.Width" || name == "Shadow";
  }
  TPersistent& Door() { return door; }

  TPersistent door;
  std::string log;
};
PUBLISHED(TRenovated) { OBJECT(Door); }

bool Ignore(TComponent& component, const std::string& message) {
  static_cast<TRenovated&>(component).log += message;
  return true;
}

TEST(TolerantReading, OffersTheWholePathAndThenTheMissingElement) {
  TRenovated old;
  ReadDescription(old, "TRenovated Old Frame.Width=1 Shadow.Depth=2 Tag=7");
  EXPECT_EQ(old.log, "Frame.Width Shadow.Depth Shadow ");
  EXPECT_EQ(old.Tag(), 7);
  EXPECT_THROW(ReadDescription(old, "TRenovated Old Roof.Color=1"), EReadError);
}

TEST(TolerantReading, WhatASettingsObjectLacksIsNotTakenForTheComponents) {
  TRenovated old;
  EXPECT_THROW(ReadDescription(old, "TRenovated Old Door.Shadow=1"), EReadError);
  EXPECT_THROW(ReadDescription(old, "TRenovated Old Door.Shadow.Depth=1"), EReadError);
  EXPECT_EQ(old.log, "Door.Shadow Door.Shadow.Depth Door.Shadow ");
}

TEST(TolerantReading, AnErrorInTheComponentsOwnDataCannotBeIgnored) {
  const struct {
    std::string Path, Message;
    bool Ignored;
  } cases[] = {{"Data", "Error reading Old.Data: bad", false},
               {"Frame.Data", "Error reading Old.Frame.Data: bad", false},
               {"Rim.Width", "Error reading Old.Rim: bad", false},
               {"Roof.Color", "Error reading Old.Roof: Property does not exist", true},
               {"Door.Color", "Error reading Old.Color: Property does not exist", true}};
  for (const auto& one : cases) {
    TRenovated old;
    try {
      ReadDescription(old, "TRenovated Old Shadow=1 " + one.Path + "=1 Tag=7", Ignore);
      EXPECT_TRUE(old.log.ends_with(one.Message)) << old.log;
    } catch (const EReadError& error) {
      EXPECT_EQ(error.Message(), one.Message);
      EXPECT_EQ(old.log.find("Error"), std::string::npos);
    }
    EXPECT_EQ(old.Tag() == 7, one.Ignored) << one.Path;
  }
}

TEST(TolerantReading, GoesOnBehindEveryKindOfValue) {
  const std::string values[] = {"\0"s,
                                "\1\2\5\6\1a\0"s,
                                "\3ab",
                                "\4abcd",
                                "\5abcdefghij",
                                "\7\2ab",
                                "\x08",
                                "\x0A\2\0\0\0ab"s,
                                "\x0B\1a\2bc\0"s,
                                "\x0C\1\0\0\0a"s,
                                "\x0D",
                                "\x0E\2\7\1\1X\2\1\0\1\1Y\x09\0\0"s,
                                "\x0Fwxyz",
                                "\x10stuvwxyz",
                                "\x11stuvwxyz",
                                "\x12\1\0\0\0a\0"s,
                                "\x93stuvwxyz",
                                "\x14\2\0\0\0\xCE\xA9"s,
                                "\x15"};
  for (const std::string& value : values) {
    TRenovated old;
    TMemoryStream stream("PDC1\x0ATRenovated\3Old\5Tag.X" + value + "\3Tag\2\7\0\0"s);
    ReadComponent(stream, old, Ignore);
    EXPECT_EQ(old.log, "Error reading Old.Tag: Invalid property path") << int{value[0]};
    EXPECT_EQ(old.Tag(), 7) << int{value[0]};
  }
}

TEST(UTF8, IsDecodedUpToTheFirstFault) {
  const struct {
    std::string Bytes;
    std::u16string Wide;
    TUTF8Result Result;
  } cases[] = {{"\xC3\xA9\xE2\x82\xAC", u"\u00E9\u20AC", urConverted},
               {"\xF0\x9F\x98\x80", u"\U0001F600", urConverted},
               {"a\xC3", u"a", urSourceExhausted},
               {"a\xC0\x80", u"a", urIllegal},
               {"\x80", u"", urIllegal},
               {"\xE0\x9F\x80", u"", urIllegal},
               {"\xF4\x90\x80\x80", u"", urIllegal},
               {"\xF8\x88\x80\x80\x80", u"", urIllegal},
               {"\xED\xA0\x80", u"", urIllegal}};
  std::u16string wide;
  for (const auto& one : cases) {
    EXPECT_EQ(DecodeUTF8(one.Bytes, wide), one.Result) << one.Bytes;
    EXPECT_EQ(wide, one.Wide) << one.Bytes;
  }
  EXPECT_EQ(DecodeUTF8("\xED\xA0\x80", wide, true, true), urConverted);
  EXPECT_EQ(wide, u"\xFEFF\xD800");
}

}  // namespace
