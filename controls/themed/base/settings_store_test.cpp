/*
 * Checks TElIniFile, a tree of keys with typed values kept as text, in a binary form or in the
 * registry, and TElSoundMap, which looks up its sounds in such a store. The tests share one
 * fixture with a store, a temporary file and variables that receive what is read, and most fill
 * the store through WriteEveryKind. Contents pass through streams, through files or through
 * descriptions as a form would hold them. Several tests end the life of a second store in an inner
 * block, because its end is a moment when it may save.
 */
#include "controls/themed/base/settings_store.h"

#include <gtest/gtest.h>

#include <random>

#include "controls/themed/base/sound_map.h"
#include "platform/core/description.h"
#include "platform/core/files.h"
#include "platform/core/format.h"
#include "platform/ui/testing.h"

using namespace std::string_literals;

namespace {

void Load(TElIniFile& store, const std::string& bytes) {
  TMemoryStream stream(bytes);
  store.LoadFromStream(stream);
}

std::string Saved(TElIniFile& store) {
  TMemoryStream stream;
  store.SaveToStream(stream);
  return stream.Bytes();
}

// A fresh store, file name and set of result variables for each test. The results are overwritten
// by the next read, so an expectation has to look at them at once.
struct SettingsStore : testing::Test {
  TElIniFile store{nullptr};
  const std::string file = TempFileName();
  TStringList lines;
  std::string text;
  int number = 0;
  double real = 0;
  bool flag = false;

  // The registry file is set by a free function and outlives the fixture, so it is reset at both
  // ends and no test sees the keys of another.
  SettingsStore() { SetRegistryFile(""); }
  // The path goes before the file does: the member store is destroyed after this body, and with a
  // path it could save its last changes and bring the deleted file back.
  ~SettingsStore() override { store.SetPath(""), DeleteFile(file), SetRegistryFile(""); }

  // One value of each kind: x in the root, y and f in \a, m in \a\b, d and s in \c. The names
  // without a leading backslash start from the current key, so call it while the root is open. It
  // leaves "p,q" in lines.
  void WriteEveryKind() {
    lines.SetCommaText("p,q");
    store.WriteInteger("", "x", 5);
    store.WriteBool("\\a", "y", true);
    store.WriteMultiString("\\a\\b", "m", lines);
    store.WriteFloat("\\a", "f", 2.5);
    store.WriteBinary("c", "d", "\0\xFF"s);
    store.WriteString("c", "s", "17 hands");
  }
  // Overwrites lines. The word "failed" keeps a refused call apart from a key without subkeys.
  std::string Keys(const std::string& key) { return store.EnumSubKeys(key, lines) ? lines.CommaText() : "failed"; }
};

TEST_F(SettingsStore, OnlyOpenKeyMovesTheCurrentKey) {
  WriteEveryKind();
  EXPECT_EQ(store.CurrentKey(), "\\");
  // Case, blanks around a name and a closing backslash do not matter. The current key is now \a\b,
  // and KeyExists does not move it.
  EXPECT_TRUE(store.OpenKey("\\ A ", false) && store.OpenKey("b\\", false) && store.KeyExists("\\c"));
  // m is a value and not a key, and c is looked for below \a\b.
  EXPECT_FALSE(store.OpenKey("m", false) || store.KeyExists("c") || store.KeyExists("\\a\\none"));
  // The target "new" is created below the source key \a, although the current key is \a\b.
  EXPECT_TRUE(store.CopyValue("\\a", "f", "new") && store.GetValueType("\\a\\new", "f") == ivkFloat);
  // Refused are a name that a sibling has in another case, a name with a delimiter in it, and any
  // new name for the root.
  EXPECT_FALSE(store.RenameKey("\\a\\b", "NEW") || store.RenameKey("\\a\\b", "x\\y") || store.RenameKey("\\", "x"));
  // Renaming \a while \a\b is open takes the current key along, so the empty key name in
  // RenameValue still means the key that holds m.
  EXPECT_TRUE(store.RenameKey("\\a", "z") && store.RenameValue("", "m", "n"));
  EXPECT_EQ(store.CurrentKey(), "\\z\\b");
  EXPECT_TRUE(store.EnumValues("", lines) && lines.CommaText() == "n");
  // Two empty names delete the current key itself, and its parent becomes current.
  EXPECT_TRUE(store.Delete("", "") && store.CurrentKey() == "\\z" && store.OpenKey("new", false));
  store.GetValueEntry("\\c", "")->SetParent(*store.GetValueEntry("\\z", ""));
  // \z\c lies inside \z by now, so this move would close a ring; the keys listed next show that it
  // changes nothing.
  store.GetValueEntry("\\z", "")->SetParent(*store.GetValueEntry("\\z\\c", ""));
  EXPECT_EQ(Keys("\\z"), "new,c");
  // The current key \z\new goes with \z, so the root becomes current, and the root itself cannot
  // be deleted.
  EXPECT_TRUE(store.Delete("\\z", "") && store.CurrentKey() == "\\" && !store.Delete("", ""));
}

TEST_F(SettingsStore, AWalkThatFailsEndsWhereItCameTo) {
  WriteEveryKind();
  // The walk stops at the first missing name and stays in the last key it reached.
  EXPECT_TRUE(!store.OpenKey("\\a\\b\\none\\more", false) && store.CurrentKey() == "\\a\\b");
  // Two delimiters in a row enclose an empty name, which is not created even where creating is
  // allowed.
  EXPECT_TRUE(!store.OpenKey("\\c\\\\d", true) && store.CurrentKey() == "\\c");
  // A failed copy leaves the current key alone, unlike a failed OpenKey.
  EXPECT_TRUE(!store.CopyValue("\\a\\\\b", "m", "x") && store.CurrentKey() == "\\c");
  store.SetSimple(true);
  // With one level of keys a backslash is part of the name, so "c\" is another key than "c", and
  // the failed walk ends at the root.
  EXPECT_TRUE(store.OpenKey("c", false) && !store.OpenKey("c\\", false) && store.CurrentKey() == "\\");
}

TEST_F(SettingsStore, AKeysNameIsNeitherBlankNorShortened) {
  EXPECT_FALSE(store.WriteInteger("\\ ", "x", 1)) << "its values would stand below another key's header";
  store.SetSimple(true), store.SetBinaryMode(true);
  // Delimiters at both ends of a name have to survive the binary form, or the read below would
  // miss the key.
  store.WriteInteger("\\\\a\\", "x", 1);
  Load(store, Saved(store));
  EXPECT_TRUE(store.ReadInteger("\\\\a\\", "x", 0, number));
}

TEST_F(SettingsStore, OfTwoWithOneNameTheFirstIsFound) {
  store.WriteInteger("a", "x", 1), store.WriteInteger("b", " X", 2), store.WriteInteger("c", "x", 3);
  // SetParent moves the values into a without comparing names, which gives it three called x: 1, 2
  // and 3 in this order.
  for (const char* key : {"b", "c"}) store.GetValueEntry(key, "x")->SetParent(*store.GetValueEntry("a", ""));
  const auto found = [&](const char* key, const char* name) { return store.ReadInteger(key, name, 0, number), number; };
  EXPECT_TRUE(found("a", "x") == 1 && found("b", "x") == 0);
  // Renaming takes the first x out of the way, so the second one, 2, is found; the first answers
  // to Y in either case.
  EXPECT_TRUE(store.RenameValue("a", "x", "y") && found("a", "x") == 2 && found("a", "Y") == 1);
  // Delete removes one value and not its namesakes, so 3 comes to light.
  EXPECT_TRUE(store.Delete("a", "x") && found("a", "x") == 3);
  EXPECT_TRUE(store.ClearKey("a") && found("a", "x") == 0);
}

TEST_F(SettingsStore, ReadsAcrossKinds) {
  WriteEveryKind();
  // Hexadecimal for 17, stored as a string; the reads of n below convert it.
  store.WriteString("", "n", "$11");
  // Each kind read as a string: every line of a list ends with CR LF, and a block gives its size,
  // 2, before its bytes.
  const std::tuple<const char*, const char*, const char*> texts[] = {
      {"", "x", "5"}, {"a", "y", "true"}, {"a\\b", "m", "p\r\nq\r\n"}, {"c", "d", "454C 2 00 FF "}, {"a", "f", "2.5"}};
  for (const auto& [key, name, expected] : texts)
    EXPECT_TRUE(store.ReadString(key, name, "none", text) && text == expected) << name;
  EXPECT_TRUE(store.ReadInteger("a", "f", 9, number) && number == 2) << "halves go to the even number";
  // The limits of 32 bits after rounding: 2147483647.4 becomes 2147483647 and fits, while
  // 2147483648 is one too many and yields the default 9.
  for (const auto& [value, fits] : {std::pair{-2147483648.0, true}, {2147483647.4, true}, {2147483648.0, false}}) {
    store.WriteFloat("", "far", value);
    EXPECT_TRUE(store.ReadInteger("", "far", 9, number) == fits && number == (fits ? std::nearbyint(value) : 9))
        << value;
  }
  store.WriteString("", "", "nameless");
  EXPECT_TRUE(store.ReadString("", "", "none", text) && text == "nameless");
  // The result tells whether the kind was right, not whether a value came out: the string "$11"
  // gives false and still 17. Text that is no number gives the default.
  EXPECT_TRUE(!store.ReadInteger("", "n", 9, number) && number == 17);
  EXPECT_TRUE(!store.ReadInteger("c", "s", 9, number) && number == 9);
  EXPECT_TRUE(!store.ReadBool("", "n", true, flag) && flag && store.ReadFloat("", "x", 0, real) && real == 5);
  EXPECT_TRUE(!store.ReadBinary("c", "s", number, nullptr) && store.ReadMultiString("c", "s", lines) &&
              lines[0] == "17 hands");
  // Asking for a value must not create the key it was looked for in.
  EXPECT_FALSE(store.ReadString("nowhere", "x", "", text) || store.KeyExists("nowhere"));
}

TEST_F(SettingsStore, BothFormsByteForByte) {
  store.SetBinaryMode(true);
  store.WriteInteger("", "n", 1);
  // The suffix s makes a std::string that keeps the zero bytes; a plain literal would end at the
  // first of them. These are the 20 bytes that NeverSavesOverWhatItCouldNotRead counts on.
  EXPECT_EQ(Saved(store), "\1\0\0\0\0\0\1\0\0\0n\2\4\0\0\0\1\0\0\0"s);
  store.WriteString("", "", "nameless");
  const std::string with_nameless = Saved(store);
  Load(store, with_nameless);
  EXPECT_EQ(Saved(store), with_nameless);
  store.Clear();
  WriteEveryKind();
  // The contents go through the binary form, then through the text form, and are compared as text,
  // so a loss in either shows up.
  Load(store, Saved(store));
  store.SetBinaryMode(false);
  Load(store, Saved(store));
  // Root values stand first and without a header, and a nested key has its whole path in its
  // header.
  EXPECT_EQ(Saved(store),
            ";Automatically generated file. DO NOT MODIFY!!!\r\nx=5\r\n\r\n[a]\r\ny=true\r\nf=2.5\r\n\r\n[a\\b]\r\n"
            "m[0]=p\r\nm[1]=q\r\n\r\n[c]\r\nd=454C 2 00 FF \r\ns=17 hands\r\n");
}

TEST_F(SettingsStore, ATextStaysTheTextThatItWas) {
  // Strings that look like numbers, truth values or blocks, or that hold quotes and a semicolon.
  // Each has to come back letter for letter, whatever kind the loader takes it for.
  const std::string texts[] = {"2.5",  "$20",       "0x1F", "True", "FALSE",         "12", "2147483648", "INF",
                               "-INF", "454C 1 00", "007",  "",     "hay \"; oats\""};
  const auto expect_all = [&](const char* when) {
    for (const std::string& one : texts)
      EXPECT_TRUE(store.ReadString("k\\l", "v" + one, "none", text) && text == one)
          << when << ": " << one << ", " << text;
  };
  for (const std::string& one : texts) store.WriteString("k\\l", "v" + one, one);
  // The second round saves what the first one parsed, which finds a text that changes only when it
  // is written again.
  for (int round = 0; round < 2; ++round) Load(store, Saved(store)), expect_all("loaded");
  // Turning the tree into one level and back rebuilds the key k\l, and the texts must move with
  // their values.
  store.SetSimple(true), store.SetSimple(false);
  expect_all("with one level of keys and back");
  // Writes to the entry directly, past the Write methods; a text remembered from loading must not
  // hide the new number.
  store.GetValueEntry("k\\l", "v12")->Value.Integer = 13;
  EXPECT_TRUE(store.ReadString("k\\l", "v12", "none", text) && text == "13") << "a new value has a new text";

  store.WriteString("", "note", "hay; oats"), store.SetSimple(true);
  EXPECT_TRUE(store.ReadString("", "note", "none", text) && text == "hay; oats");
  store.SetComment("");
  for (int round = 0; round < 2; ++round) Load(store, Saved(store));
  EXPECT_EQ(Saved(store).find("Automatically"), std::string::npos) << "without a sign for remarks it would be a value";
}

TEST_F(SettingsStore, TellsAKindFromItsText) {
  // A number in an unusual spelling, such as 007, +5, 0x1f or 1.50, stays a string. The last block
  // claims far more bytes than the one that follows, so it is a string too.
  const std::pair<const char*, TElIniValueKind> values[] = {{"42", ivkInteger},        {"-3", ivkInteger},
                                                            {"$FF", ivkInteger},       {"0x1F", ivkInteger},
                                                            {"$FFFFFFFF", ivkInteger}, {"007", ivkString},
                                                            {"+5", ivkString},         {"0x1f", ivkString},
                                                            {"1.50", ivkString},       {"1.5", ivkFloat},
                                                            {"", ivkString},           {"False", ivkBoolean},
                                                            {"454C 1 00", ivkBinary},  {"454C 7FFFFFFF 00", ivkString}};
  for (const auto& [value, kind] : values) {
    Load(store, "v="s + value);
    EXPECT_EQ(store.GetValueType("", "v"), kind) << value;
  }
}

TEST_F(SettingsStore, ReadsTextThatPeopleWrote) {
  store.SetWarningMessage("");
  store.SetTrimSpaces(true);
  // Line by line: a header without its bracket still opens ab, a lone CR ends a line, a semicolon
  // inside quotes starts no remark, and m[no] without a number replaces the list m. The header
  // with an empty name gets only as far as a, and the value after it is dropped.
  Load(store, "; note\n[ab\nhello\r q = \"a;b\"=c ;cut\nm[7]=x\nm[no]=y\n[a\\\\b]\nlost=1\n[] ; root\nr=1\n=2");
  // The third line, "hello", has no equals sign; it is found as #3 but saved without that name.
  EXPECT_EQ(store.GetValueType("ab", "#3"), ivkString);
  EXPECT_EQ(Saved(store), "r=1\r\n\r\n[ab]\r\nhello\r\nq=\"a;b\"=c\r\nm=y\r\n\r\n[a]\r\n");
}

TEST_F(SettingsStore, SimpleHasOneLevel) {
  WriteEveryKind();
  store.SetSimple(true);
  EXPECT_EQ(Keys("\\"), "a,a\\b,c");
  // While a key a\b exists, a value b below a is refused.
  EXPECT_TRUE(!store.WriteBool("a", "b", true) && store.OpenKey("a\\b", false));
  // Another delimiter neither closes the open key a\b nor changes its name.
  store.SetDelimiter('/');
  EXPECT_EQ(store.GetValueType("", "m"), ivkMultiString);
  // The backslash has to be back before the levels return, as a\b is split at the delimiter.
  store.SetDelimiter('\\');
  store.SetSimple(false);
  EXPECT_EQ(Keys("\\") + " " + Keys("a"), "a,c b");
}

TEST_F(SettingsStore, SavesAtOnceOrAtItsEnd) {
  std::string log;
  store.OnBeforeSave = [&](TObject*) { log += '<'; };
  // Loads and saves log the same sign when they are done. In "><>" the first one belongs to a
  // load, since no save has begun by then.
  store.OnAfterSave = store.OnAfterLoad = [&](TObject*) { log += '>'; };
  store.SetPath(file);
  EXPECT_THROW(store.Load(), EFileError);
  store.SetLazyWrite(false);
  store.WriteInteger("", "x", 1);
  EXPECT_TRUE(log == "><>" && !store.Modified() && ReadFile(file).ends_with("x=1\r\n"));
  {
    // Lazy writing is the default: the file keeps its old contents until this store is destroyed,
    // and then has both values.
    TElIniFile lazy(nullptr);
    ReadDescription(lazy, "TElIniFile Store Path=\"" + file + "\"");
    lazy.WriteInteger("", "y", 2);
    EXPECT_TRUE(ReadFile(file).ends_with("x=1\r\n"));
  }
  EXPECT_TRUE(ReadFile(file).ends_with("x=1\r\ny=2\r\n"));
}

TEST_F(SettingsStore, MayEndInItsOwnEvents) {
  WriteFile(file, "x=1\r\n");
  // Each round frees the store inside another of its four events, so neither Load nor Save may
  // touch the store once a handler has returned.
  for (TNotifyEvent TElIniFile::*event :
       {&TElIniFile::OnBeforeLoad, &TElIniFile::OnAfterLoad, &TElIniFile::OnBeforeSave, &TElIniFile::OnAfterSave}) {
    // The reference becomes empty when its object is freed, which is how the test learns of it.
    TRef<TElIniFile> other = new TElIniFile(nullptr);
    other->SetPath(file);
    other.Get()->*event = [&](TObject*) { other->Free(); };
    other->Load();
    // The load events have freed the store already; only for the save events is it still there.
    if (other) other->Save();
    EXPECT_FALSE(other);
  }
}

TEST_F(SettingsStore, ReadingChangesNoFile) {
  WriteFile(file, "; my remark\r\n[horse]\r\nname=Ace\r\nfee=$20\r\n");
  {
    TElIniFile reader(nullptr);
    reader.SetPath(file), reader.Load();
    EXPECT_TRUE(reader.ReadString("horse", "name", "", text) && text == "Ace");
    // Looking for missing keys and a copy that fails must not count as changes.
    EXPECT_TRUE(reader.SubKeyCount("none") == 0 && !reader.CopyValue("nobody", "x", "horse"));
    reader.SetSimple(true);
    // Somebody else writes the file while the reader lives. If the reader thought itself modified,
    // its end would replace this text.
    WriteFile(file, "; another's\r\n");
  }
  EXPECT_EQ(ReadFile(file), "; another's\r\n");
}

TEST_F(SettingsStore, ABinaryFileIsReadWhateverTheModeIs) {
  store.SetBinaryMode(true), WriteEveryKind(), WriteFile(file, Saved(store));
  TElIniFile other(nullptr);
  // Immediate writing is on before the path and the delimiter are set, so a setter that saved too
  // early would replace the binary file.
  other.SetLazyWrite(false), other.SetPath(file), other.SetDelimiter('/');
  EXPECT_TRUE(other.Load() && other.ReadString("c", "s", "none", text) && text == "17 hands")
      << "and not yet saved over";
  other.SetPath("");
}

TEST_F(SettingsStore, WithoutLazyWriteNoChangeWaits) {
  WriteFile(file, "x=1\r\ny=2\r\n");
  // 47 is the character code of the slash.
  ReadDescription(store, "TElIniFile Store WarningMessage=\"\" LazyWrite=no Path=\"" + file + "\" Delimiter=47");
  EXPECT_EQ(store.Delimiter(), '/');
  // Nothing called Load before this; the file has been read all the same, or x would not be found.
  EXPECT_TRUE(store.Delete("", "x"));
  EXPECT_EQ(ReadFile(file), "y=2\r\n");
  EXPECT_TRUE(store.RenameValue("", "y", "z"));
  EXPECT_EQ(ReadFile(file), "z=2\r\n");
  EXPECT_TRUE(store.Load() && store.GetValueType("", "z") == ivkInteger) << "loading empties the store, not the file";
  // The new kind starts with an empty value; the 2 is not converted.
  store.SetValueType("", "z", ivkString);
  EXPECT_EQ(ReadFile(file), "z=\r\n");
  store.Clear();
  EXPECT_EQ(ReadFile(file), "");
  {
    TElIniFile other(nullptr);
    other.SetWarningMessage(""), other.SetPath(file), other.SetLazyWrite(false);
    // The number is assigned after CreateValue has returned, so no Write method is there to save
    // it.
    other.CreateValue("new", "y")->Value = {ivkInteger, 5};
  }
  EXPECT_EQ(ReadFile(file), "\r\n[new]\r\ny=5\r\n") << "what was made by hand is saved at the end";
}

TEST_F(SettingsStore, ABlockIsReadOnlyWhereItHasRoom) {
  // Both kinds of storage follow the same rules for size: it goes in as the room in the buffer and
  // comes out as the size of the block.
  for (const bool in_registry : {false, true}) {
    store.SetUseRegistry(in_registry);
    store.WriteBinary("k", "block", "abc"), store.WriteInteger("k", "number", 1);
    std::string buffer = ".....";
    int size = 0;
    EXPECT_TRUE(!store.ReadBinary("k", "block", size, nullptr) && size == 3);
    // Too little room: the needed size is reported and no byte is copied. The assignment yields
    // size itself, so the call can change it.
    EXPECT_TRUE(!store.ReadBinary("k", "block", size = 2, buffer.data()) && size == 3 && buffer == ".....");
    // A value of another kind leaves size alone, and the next line relies on the 5 that stays in
    // it.
    EXPECT_TRUE(!store.ReadBinary("k", "number", size = 5, buffer.data()) && size == 5);
    EXPECT_TRUE(store.ReadBinary("k", "block", size, buffer.data()) && size == 3 && buffer == "abc..");
  }
}

TEST_F(SettingsStore, TheLastSaveIsToldToo) {
  auto* owner = new TComponent(nullptr);
  auto* lazy = new TElIniFile(owner);
  lazy->SetPath(file);
  lazy->WriteInteger("", "x", 1);
  // A value written in this handler goes into the save that is just beginning, and the count of 1
  // shows that no second save follows.
  lazy->OnBeforeSave = [&](TObject*) { lazy->WriteInteger("", "last", 2); };
  lazy->OnAfterSave = [&](TObject*) { ++number; };
  owner->Free();
  EXPECT_TRUE(number == 1 && ReadFile(file).ends_with("x=1\r\nlast=2\r\n"));
}

TEST_F(SettingsStore, NeverSavesOverWhatItCouldNotRead) {
  store.SetBinaryMode(true);
  WriteEveryKind();
  // A complete save with a tail that cannot be read, so the loader fails only after it has seen
  // good values.
  const std::string damaged = Saved(store) + "\1\xFF\xFF\xFF\x7F";
  WriteFile(file, damaged);
  {
    TElIniFile other(nullptr);
    other.SetBinaryMode(true), other.SetPath(file);
    EXPECT_THROW(other.Load(), EElIniError);
  }
  EXPECT_EQ(ReadFile(file), damaged);
  // In the second round the name ending in .damaged is taken, so the copy gets a 2 and the earlier
  // one stays.
  for (const std::string& kept : {file + ".damaged", file + ".damaged2"}) {
    WriteFile(file, damaged);
    {
      TElIniFile other(nullptr);
      // Here the failed load does not raise, unlike a direct call of Load, and the store goes on
      // empty.
      ReadDescription(other, "TElIniFile Store BinaryMode=yes Path=\"" + file + "\"");
      // The second change is saved at the end of the block and must not put another copy aside.
      other.WriteInteger("", "n", 1), other.Save(), other.WriteInteger("", "n", 2);
    }
    EXPECT_EQ(ReadFile(kept), damaged) << "the first save keeps it beside the new file";
    // Just the one number n, with nothing left of the damaged contents.
    EXPECT_EQ(ReadFile(file).size(), 20u);
  }
  // The fixture deletes only the file itself.
  DeleteFile(file + ".damaged"), DeleteFile(file + ".damaged2");
}

TEST_F(SettingsStore, ManyValuesGoAsFastAsTheyCame) {
  constexpr int many = 100000;
  for (int i = 0; i < many; ++i) store.WriteInteger("", IntToStr(i), i);
  // Deletes from the last to the first. A search through all that are left would take about
  // 5,000,000,000 steps for 100,000 values.
  for (int i = many; i-- > 0;) ASSERT_TRUE(store.Delete("", IntToStr(i)));  // minutes, were all that are left looked at
  EXPECT_TRUE(store.EnumValues("", lines) && lines.Count() == 0);
}

TEST_F(SettingsStore, LivesInTheRegistry) {
  SetRegistryFile(file);
  store.SetUseRegistry(true);
  EXPECT_TRUE(store.Path() == "\\SOFTWARE" && store.KeyExists("\\"));
  // A path is brought into the form \Stable, and one with an empty name in it is refused and
  // leaves the earlier path in force.
  store.SetPath("Stable\\"), store.SetPath("No\\\\key");
  EXPECT_TRUE(store.Path() == "\\Stable" && store.KeyExists("\\"));
  store.SetLazyWrite(false);
  WriteEveryKind();
  EXPECT_NE(ReadFile(file).find("17 hands"), std::string::npos);
  TRegistry registry;
  // A second view of the same registry shows that a truth value is kept there as the number 1.
  EXPECT_TRUE(registry.OpenKey("\\Stable\\a", false) && registry.ReadInteger("y") == 1);
  EXPECT_TRUE(store.OpenKey("a", false) && store.ReadFloat("", "f", 0, real) && real == 2.5);
  EXPECT_TRUE(store.ReadMultiString("b", "m", lines) && lines.CommaText() == "p,q");
  // A value may share its name with the key b, but the list of values leaves it out. Deleting b
  // below removes both.
  EXPECT_TRUE(store.WriteInteger("", "b", 1) && store.EnumValues("", lines) && lines.IndexOf("b") < 0);
  EXPECT_TRUE(store.WriteInteger("", "one", 1) && store.WriteInteger("", "two", 2));
  // A value is not renamed to a name that is taken, nor when it does not exist.
  EXPECT_FALSE(store.RenameValue("", "one", "two") || store.RenameValue("", "none", "three"));
  EXPECT_TRUE(store.Delete("b", "") && store.SubKeyCount("") == 0 && !registry.ValueExists("b"));
  EXPECT_TRUE(store.WriteInteger("\\above\\below", "x", 1) && store.Delete("\\above\\below", ""));
  EXPECT_TRUE(store.KeyExists("\\above")) << "it does not go with what was in it";
  EXPECT_TRUE(store.ClearKey("\\c") && store.GetValueType("\\c", "s") == ivkNone && !store.Load());
  // In the registry, emptying the whole store, another delimiter and renaming a key are refused
  // with an exception.
  EXPECT_THROW(store.Clear(), EElIniError);
  EXPECT_THROW(store.SetDelimiter('/'), EElIniError);
  EXPECT_THROW(store.RenameKey("\\c", "d"), EElIniError);
}

TEST_F(SettingsStore, HoldsTheSchemeOfASoundMap) {
  TTestShell shell;
  TElSoundMap map(nullptr);
  map.SetApplicationKey("MyApp");
  EXPECT_THROW(map.SetScheme("a?"), Exception);
  EXPECT_THROW(map.SetApplicationKey("\xE9"), Exception);
  WriteFile(file, "wave");
  store.SetUseRegistry(true);
  // The key that the map builds from its own path \AppEvents and its application key, so both look
  // at the same values.
  store.SetPath("\\AppEvents\\Schemes\\Apps\\MyApp");
  // The blank in front of the file name has to be trimmed by Play.
  store.WriteString("Click\\.current", "", " " + file);
  // Of these four calls only the first is heard: Other has no sound, then the map is mute, then
  // Click is disabled.
  map.Play("Click"), map.Play("Other");
  map.SetMute(true), map.Play("Click"), map.SetMute(false);
  store.WriteBool("Click", "Disabled", true), map.Play("Click");
  EXPECT_EQ(shell.Played, std::vector{"wave"s});
  map.SetApplicationName("Mine");
  EXPECT_TRUE(store.ReadString("", "", "", text) && text == "Mine");
}

TEST_F(SettingsStore, ASoundMapTellsItsNameToAStoreThatComesLater) {
  WriteFile(file, "x=1\r\n");
  TOwned<TForm> form(new TForm(nullptr));
  ReadDescription(
      *form,
      "TForm Form\n"
      "  TElSoundMap Map ApplicationKey=\"App\" ApplicationName=\"Mine\" StoragePath=\"\\\\Sounds\" Storage=Ini\n"
      "  TElIniFile Ini Path=\"" +
          file + "\"");
  auto& ini = dynamic_cast<TElIniFile&>(*form->FindComponent("Ini"));
  EXPECT_TRUE(ini.ReadString("\\Sounds\\Schemes\\Apps\\App", "", "", text) && text == "Mine");
  // x comes from the file, so the name was added to the loaded contents and did not replace them.
  EXPECT_TRUE(ini.ReadInteger("", "x", 0, number) && number == 1);
  TRegistry registry;
  EXPECT_FALSE(registry.KeyExists("\\AppEvents\\Schemes\\Apps\\App"));
}

// Every --gtest_repeat tries other damage.
TEST_F(SettingsStore, DamagedFormsEndInItsOwnError) {
  // The fixed seed makes a single run repeatable; being static, the generator goes on where it
  // stopped when the test is repeated.
  static std::mt19937 random(18);
  const std::string pieces[] = {"[",    "]", "\\", "=", "\"", ";", "\n", "\0"s, "\1", "#", "454C ", "\xFF\xFF\xFF\x7F",
                                "1e999"};
  for (int round = 0; round < 600; ++round) {
    // The remainders by 2, 3 and 5 meet in 30 combinations, each of them 20 times in 600 rounds.
    // One level is switched off first, so that the keys are written as a tree.
    store.Clear(), store.SetSimple(false), store.SetBinaryMode(round % 2), store.SetTrimSpaces(round % 3 == 0);
    WriteEveryKind();
    std::string bytes = Saved(store);
    // One to six places, each losing up to four bytes and getting a telling piece or a random
    // byte. The size is asked anew each time because it changes.
    for (auto left = 1 + random() % 6; left > 0; --left)
      bytes.replace(random() % (bytes.size() + 1), random() % 5,
                    random() % 2 ? pieces[random() % std::size(pieces)] : std::string(1, static_cast<char>(random())));
    // Set after saving, so some trees are read back as one level.
    store.SetSimple(round % 5 == 0);
    try {
      Load(store, bytes);
    } catch (const EElIniError&) {
      // Only the binary form may refuse its input, and it then leaves no keys behind.
      ASSERT_TRUE(store.BinaryMode() && store.SubKeyCount("") == 0);
    }
    // Whatever was made of the damage must be written in a form that can be read again.
    ASSERT_NO_THROW(Load(store, Saved(store)));
  }
  store.SetBinaryMode(false), store.SetSimple(false);
  // Ends at 100,001 characters, which is 50,000 levels; code that calls itself once for each would
  // run out of stack.
  for (text = "["; text.size() < 100000;) text += "a\\";
  Load(store, text + "]\nx=1");
  EXPECT_EQ(store.SubKeyCount(""), 0) << "too deep to be walked";
}

}  // namespace
