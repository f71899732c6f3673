#include "controls/services/component_places.h"
#include "controls/services/field_settings.h"
#include "controls/services/field_texts.h"
#include "controls/services/filter_options.h"
#include "controls/services/picture_input.h"
#include "controls/services/properties_by_name.h"

#include <gmock/gmock.h>

#include "controls/services/intl.h"
#include "controls/services/painting_routines.h"
#include "platform/data/data_source.h"
#include "platform/data/memory_dataset.h"
#include "platform/ui/testing.h"
#include "platform/widgets/edit.h"

using testing::ElementsAre;

namespace {

// A dataset and a control that keep lines of settings.
class TLinedDataSet : public TMemoryDataSet {
  CLASS_OF(TLinedDataSet, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
  TStrings& PictureMasks() { return masks_; }
  TStrings& ControlType() { return types_; }
  TwwOnFilterOptions OnFilterOptions() const { return filter_options_; }
  void SetOnFilterOptions(TwwOnFilterOptions options) { filter_options_ = options; }

 private:
  TStrings masks_, types_;
  TwwOnFilterOptions filter_options_{ofoEnabled, ofoShowHourGlass};
};
PUBLISHED(TLinedDataSet) {
  PROPERTY(OnFilterOptions);
  OBJECT(PictureMasks);
  OBJECT(ControlType);
}

class TLinedEdit : public TEdit {
  CLASS_OF(TLinedEdit, TEdit)
 public:
  using TEdit::TEdit;
  TStrings& PictureMasks() { return masks_; }
  bool PictureMaskFromDataSet() const { return from_dataset_; }
  void SetPictureMaskFromDataSet(bool value) { from_dataset_ = value; }
  TDataSource* DataSource() const { return source_; }
  void SetDataSource(TDataSource* source) { source_ = source; }

 private:
  TStrings masks_;
  TDataSource* source_ = nullptr;
  bool from_dataset_ = true;
};
PUBLISHED(TLinedEdit) {
  OBJECT(PictureMasks);
  PROPERTY(PictureMaskFromDataSet, true);
  PROPERTY(DataSource);
}

// The dataset of another engine, where a session is known by its number.
class TConnectedDataSet : public TMemoryDataSet {
  CLASS_OF(TConnectedDataSet, TMemoryDataSet)
 public:
  using TMemoryDataSet::TMemoryDataSet;
  TComponent* Connection() const { return connection_; }
  void SetConnection(TComponent* connection) { connection_ = connection; }
  const std::u16string& ConnectionString() const { return connection_string_; }
  void SetConnectionString(const std::u16string& text) { connection_string_ = text; }
  int SessionName() const { return session_; }
  void SetSessionName(int number) { session_ = number; }

 private:
  TComponent* connection_ = nullptr;
  std::u16string connection_string_;
  int session_ = 1;
};
PUBLISHED(TConnectedDataSet) {
  PROPERTY(Connection);
  PROPERTY(ConnectionString);
  PROPERTY(SessionName);
}

class FieldSettings : public testing::Test {
 protected:
  FieldSettings() {
    visits_->FieldDefs().Add({"Horse", ftString, 30});
    visits_->FieldDefs().Add({"Phone", ftString, 20});
    visits_->FieldDefs().Add({"Notes", ftMemo});
    visits_->AddRecord({"Bella", "555-1234", "{\\rtf1 x}"});
    visits_->Open();
  }
  std::vector<std::string> Visible() {
    std::vector<std::string> names;
    for (const TField* field : visits_->Fields())
      if (field->Visible()) names.push_back(field->FieldName());
    return names;
  }
  TField& operator[](const char* name) { return visits_->FieldByName(name); }

  TOwned<TLinedDataSet> visits_{new TLinedDataSet(nullptr)};
};

TEST_F(FieldSettings, PictureMasks) {
  EXPECT_TRUE(GetFieldPictureMask(visits_.get(), "Phone").AutoFill);
  SetFieldPictureMask(visits_.get(), "Phone", {"###-####", false, true});
  EXPECT_EQ(visits_->PictureMasks()[0], "Phone\t###-####\tF\tT");
  SetFieldPictureMask(visits_.get(), "phone", {"###"});
  EXPECT_EQ(visits_->PictureMasks().Count(), 1);
  EXPECT_EQ(GetFieldPictureMask(visits_.get(), "PHONE").Mask, "###");
  SetFieldPictureMask(visits_.get(), "Phone", {});
  SetFieldPictureMask(visits_.get(), "Phone", {});
  EXPECT_EQ(visits_->PictureMasks().Count(), 0);

  visits_->PictureMasks().Add("Phone\t###");
  const TFieldPictureMask mask = GetFieldPictureMask(visits_.get(), "Phone");
  EXPECT_FALSE(mask.AutoFill || mask.UseWhileEditing);
  EXPECT_EQ(GetFieldPictureMask(nullptr, "Phone").Mask, "");
}

TEST_F(FieldSettings, DatasetOrControl) {
  TOwned<TDataSource> source(new TDataSource(nullptr));
  source->SetDataSet(visits_.get());
  TOwned<TLinedEdit> edit(new TLinedEdit(nullptr));
  EXPECT_EQ(GetPictureMaskSource(*edit), edit.get());
  edit->SetDataSource(source.get());
  EXPECT_EQ(GetPictureMaskSource(*edit), visits_.get());
  EXPECT_EQ(GetControlTypeSource(*edit), visits_.get());
  edit->SetPictureMaskFromDataSet(false);
  EXPECT_EQ(GetPictureMaskSource(*edit), edit.get());
  EXPECT_EQ(GetOrdPropertyByName(edit.get(), "TabOrdre", 7), 7);
}

TEST_F(FieldSettings, OnlyAPropertyOfTheRightKindIsSet) {
  const TOwned<TConnectedDataSet> other(new TConnectedDataSet(nullptr));
  EXPECT_TRUE(SetConnectionProperty(*other, visits_.get()));
  EXPECT_EQ(GetConnectionProperty(other.get()), visits_.get());
  EXPECT_TRUE(SetConnectionStringProperty(*other, "Host=barn"));
  EXPECT_EQ(GetConnectionStringProperty(other.get()), "Host=barn");
  EXPECT_FALSE(SetSessionNameProperty(*other, "7"));
  EXPECT_EQ(other->SessionName(), 1);

  EXPECT_FALSE(SetConnectionProperty(*visits_, other.get()) || SetMaxRecordsProperty(*visits_, 5));
  EXPECT_EQ(GetConnectionProperty(visits_.get()), nullptr);
  EXPECT_FALSE(GetOnInvalidValueEvent(nullptr));
}

TEST_F(FieldSettings, LinesByName) {
  TStrings lines;
  lines.SetText("one\r\ntwo");
  EXPECT_TRUE(SetStringsPropertyByName(*visits_, lines, "ControlType"));
  EXPECT_EQ(visits_->ControlType().Text(), lines.Text());
  EXPECT_TRUE(SetStringsPropertyByName(*visits_, visits_->ControlType(), "ControlType"));
  EXPECT_EQ(visits_->ControlType().Count(), 2);
  EXPECT_FALSE(SetStringsPropertyByName(*visits_, lines, "SQL"));
  TOwned<TLinedEdit> edit(new TLinedEdit(nullptr));
  EXPECT_FALSE(SetStringsPropertyByName(*edit, lines, "Text"));
  EXPECT_EQ(edit->Text(), "one\r\ntwo");
}

TEST_F(FieldSettings, EscapeEndsAFilterAndTakesNoOtherKey) {
  TOwned<TForm> form(New<TForm>(nullptr));
  auto* edit = new TEdit(form.get());
  edit->SetParent(form.get());
  form->Show();
  edit->SetFocus();
  Settle();
  int posted = 0;
  Post(form.get(), [&] { ++posted; });
  PressKeyLater('A');
  EXPECT_FALSE(CheckFilterEscape(*visits_));
  PressKeyLater(VK_ESCAPE);
  PressKeyLater('B');
  EXPECT_TRUE(CheckFilterEscape(*visits_));
  EXPECT_EQ(visits_->OnFilterOptions(), TwwOnFilterOptions{ofoShowHourGlass});
  EXPECT_FALSE(CheckFilterEscape(*visits_));
  EXPECT_EQ(edit->Text(), "") << "not in the middle of the work";
  EXPECT_EQ(posted, 0);
  Settle();
  EXPECT_EQ(edit->Text(), "ab");
  EXPECT_EQ(posted, 1);
}

TEST_F(FieldSettings, ControlTypes) {
  visits_->ControlType().Add("Horse;CheckBox;T;F");
  visits_->ControlType().Add("Horse;LookupCombo;HorseCombo");
  TOwned<TComponent> owner(new TComponent(nullptr));
  auto* combo = new TEdit(owner.get());
  combo->SetName("HorseCombo");
  EXPECT_EQ(GetControlTypeEntry(visits_.get(), "Horse").Parameters, "HorseCombo");
  EXPECT_EQ(GetControlTypeEntry(visits_.get(), "Phone").Kind, "");
  EXPECT_EQ(FindFieldEditControl(*owner, owner.get(), &(*this)["Horse"]), combo);
  EXPECT_EQ(FindFieldEditControl(*owner, owner.get(), &(*this)["Phone"]), nullptr);
  visits_->ControlType().Delete(1);
  EXPECT_EQ(GetControlTypeEntry(visits_.get(), "Horse").Parameters, "T;F");

  EXPECT_FALSE(IsRichTextField(&(*this)["Notes"], false));
  EXPECT_TRUE(IsRichTextField(&(*this)["Notes"], true));
  visits_->ControlType().Add("Notes;RichEdit");
  EXPECT_TRUE(IsRichTextField(&(*this)["Notes"], false));
}

TEST_F(FieldSettings, SelectedLines) {
  TStringList selected;
  FieldsToSelected(*visits_, selected);
  EXPECT_EQ(selected[0], "Horse\t30\tHorse");
  selected.SetText("Phone\t12\tTelephone\nRider\tx\nHorse\t20\tHorse");
  ApplySelectedToFields(*visits_, selected);
  EXPECT_THAT(Visible(), ElementsAre("Phone", "Horse"));
  EXPECT_EQ((*this)["Phone"].DisplayWidth(), 12);
  EXPECT_EQ(GetFieldNameByDisplayLabel(*visits_, "TELEPHONE"), "Phone");
  EXPECT_EQ(FindSelectedField(&selected, "HORSE"), 2);
  EXPECT_EQ(FindSelectedField(nullptr, "Horse"), -1);

  selected.SetText("Horse\twide\tHorse");
  EXPECT_THROW(ApplySelectedToFields(*visits_, selected), EConvertError);
  EXPECT_THAT(Visible(), ElementsAre("Phone", "Horse"));
  EXPECT_FALSE(visits_->ControlsDisabled());
}

TEST(SelectedLines, PartsAreReadAndReplaced) {
  TStrings lines;
  lines.SetText("Horse\t20\r\nPlace\t5\tPlace\tT\tResult");
  UpdateSelectedField(lines, "", "8", 0, spWidth);
  UpdateSelectedField(lines, "place", "Rank", -1, spTitle);
  UpdateSelectedField(lines, "Gone", "x", -1, spTitle);
  EXPECT_EQ(lines[0], "Horse\t8\t\tF");
  EXPECT_EQ(lines[1], "Place\t5\tRank\tT\tResult");
  std::string value = "as before";
  EXPECT_FALSE(GetSelectedField(lines, "Gone", spTitle, value));
  EXPECT_EQ(value, "as before");
  EXPECT_TRUE(GetSelectedField(lines, "PLACE", spGroup, value));
  EXPECT_EQ(value, "Result");
}

TEST_F(FieldSettings, RecordsThatBreakTheirMaskAreNotPosted) {
  SetFieldPictureMask(visits_.get(), "Phone", {"###-####"});
  ValidateDataSetPictureMasks(*visits_);
  SetFieldPictureMask(visits_.get(), "Phone", {"###"});
  std::string reported;
  try {
    ValidateDataSetPictureMasks(*visits_, [&](TField& field) { reported = field.FieldName(); });
    ADD_FAILURE();
  } catch (const EDatabaseError& error) {
    EXPECT_EQ(error.Message(), "Invalid characters. Field : Phone");
  }
  EXPECT_EQ(reported, "Phone");
  (*this)["Phone"].SetReadOnly(true);
  ValidateDataSetPictureMasks(*visits_);
}

TEST(FieldTexts, WhatAFieldCanHold) {
  EXPECT_TRUE(IsValidTextForDataType(ftDateTime, "1/2/2003"));
  EXPECT_FALSE(IsValidTextForDataType(ftInteger, "1.5"));
  EXPECT_TRUE(IsValidTextForDataType(ftString, "anything"));
  TOwned<TField> number(NewField(ftInteger, nullptr)), text(NewField(ftString, nullptr));
  EXPECT_FALSE(IsValidSearchTextForField(number.get(), ""));
  EXPECT_TRUE(IsValidSearchTextForField(text.get(), ""));
  EXPECT_FALSE(IsValidSearchTextForField(nullptr, "x"));
}

TEST(RichText, AsPlainText) {
  const struct {
    const char *Rtf, *Plain;
  } cases[] = {{"no format {at} all", "no format {at} all"},
               {"{\\rtf1\\ansi{\\fonttbl{\\f0 Arial;}}\\f0 First\\par\r\nSecond\\tab x\\par}", "First\r\nSecond\tx"},
               {"{\\rtf1 caf\\'e9 \\{1\\} \\\\ \\u8364?\\u26085?}", "caf\xE9 {1} \\ \x80?"},
               {"{\\rtf1{\\*\\generator x;}{\\b bold}ly{\\pict\\bin3 }}}}", "boldly"},
               {"{\\rtf1 cut \\'e", "cut "},
               {"{\\rtf1 a}} b", "a"}};
  for (const auto& c : cases) EXPECT_EQ(RichTextToPlainText(c.Rtf), c.Plain) << c.Rtf;
}

TEST(PictureMaskKey, TypesAndFills) {
  TOwned<TEdit> edit(new TEdit(nullptr));
  const auto type = [&](char key) { return ApplyPictureMaskKey(*edit, "###-&&", true, key) && key == 0; };
  for (const char key : {'5', '5', '5'}) EXPECT_TRUE(type(key));
  EXPECT_EQ(edit->Text(), "555-");
  EXPECT_EQ(edit->CaretPos(), 4);
  EXPECT_TRUE(edit->Modified());
  EXPECT_TRUE(type('1'));  // refused
  EXPECT_EQ(edit->Text(), "555-");
  EXPECT_TRUE(type('a'));
  EXPECT_EQ(edit->Text(), "555-A");
  EXPECT_FALSE(type('\b'));
  edit->SetSelection(1, 1);
  EXPECT_FALSE(type('7'));
  edit->SetSelection(2, 5);
  EXPECT_TRUE(type('7'));
  EXPECT_EQ(edit->Text(), "557-");
  EXPECT_EQ(edit->CaretPos(), 4);
}

TEST(Intl, AConnectedComponentGivesItsTexts) {
  TwwIntl& global = GlobalIntl();
  EXPECT_EQ(global.Navigator().Hints().PriorPageHint, "Move backward %d records");
  EXPECT_EQ(global.RichEdit().MenuLabels().RedoCaption, "");

  TOwned<TwwIntl> placed(new TwwIntl(nullptr)), before(new TwwIntl(nullptr));
  EXPECT_TRUE(SetProperty(*placed, "UserMessages.LocateNoMatches", "Nichts gefunden"));
  placed->RichEdit().ParagraphDialog().LeftEditCaption = "Links:";
  placed->RichEdit().ParagraphDialog().SetHelpContext(12);
  placed->ADO().SetUseLocateWhenFindingValue(false);
  placed->SetIniFileName("rider");
  placed->SetCheckBoxInGridStyle(cbStyleXmark);
  EXPECT_EQ(global.UserMessages().LocateNoMatches, "No matches found");
  placed->SetConnected(true);
  EXPECT_EQ(global.UserMessages().LocateNoMatches, "Nichts gefunden");
  EXPECT_EQ(global.RichEdit().ParagraphDialog().LeftEditCaption, "Links:");
  EXPECT_EQ(global.RichEdit().ParagraphDialog().HelpContext(), 12);
  EXPECT_FALSE(global.ADO().UseLocateWhenFindingValue());
  EXPECT_EQ(global.IniFileName(), "rider.ini");
  EXPECT_EQ(global.CheckBoxInGridStyle(), cbStyleXmark);
  placed->SetCheckBoxInGridStyle(cbStyleCheckmark);  // at once
  EXPECT_EQ(global.CheckBoxInGridStyle(), cbStyleCheckmark);

  before->SetIniFileName(".ini");
  before->Connect();
  EXPECT_EQ(global.IniFileName(), "");
  EXPECT_EQ(global.UserMessages().LocateNoMatches, "No matches found");
  global.SetConnected(true);
  EXPECT_FALSE(global.Connected());
}

// Stands in for the effects of the edits, which build on these services.
class TwwButtonEffects : public TPersistent {
  CLASS_OF(TwwButtonEffects, TPersistent)
 public:
  TwwButtonEffects() = default;
  explicit TwwButtonEffects(TComponent*) {}
  void Assign(const TObject& source) override { flat = dynamic_cast<const TwwButtonEffects&>(source).flat; }
  bool flat = false;
};
PUBLISHED(TwwButtonEffects) {}

class TEffectEdit : public TEdit {
  CLASS_OF(TEffectEdit, TEdit)
 public:
  using TEdit::TEdit;
  TwwButtonEffects& ButtonEffects() { return effects_; }

 private:
  TwwButtonEffects effects_;
};
PUBLISHED(TEffectEdit) { OBJECT(ButtonEffects); }

TEST(Intl, ControllersShareTheirButtonEffects) {
  TOwned<TwwController> controller(new TwwController(nullptr));
  dynamic_cast<TwwButtonEffects&>(controller->ButtonEffects()).flat = true;
  TOwned<TEffectEdit> edit(new TEffectEdit(nullptr));
  TwwController* field = nullptr;
  AssignController(field, controller.get(), *edit);
  EXPECT_TRUE(edit->ButtonEffects().flat);
}

TEST(Places, LengthsAreScaledInWholePixels) {
  EXPECT_EQ(ScaleByPixelsPerInch(10, 120), 12);
  EXPECT_EQ(ScaleByPixelsPerInch(10, 96), 10);
}

TEST(Intl, ControllersKnowTheirControls) {
  TOwned<TwwController> first(new TwwController(nullptr)), second(new TwwController(nullptr));
  TOwned<TEdit> edit(new TEdit(nullptr)), other(new TEdit(nullptr));
  TwwController *of_edit = nullptr, *of_other = nullptr;
  AssignController(of_edit, first.get(), *edit);
  AssignController(of_edit, first.get(), *edit);
  AssignController(of_other, first.get(), *other);
  EXPECT_THAT(first->ControlList(), ElementsAre(edit.get(), other.get()));
  AssignController(of_edit, second.get(), *edit);
  EXPECT_THAT(first->ControlList(), ElementsAre(other.get()));
  EXPECT_THAT(second->ControlList(), ElementsAre(edit.get()));
  edit.reset();
  EXPECT_TRUE(second->ControlList().empty());
  AssignController(of_other, nullptr, *other);
  EXPECT_TRUE(first->ControlList().empty());
}

TEST(Intl, PictureValidationError) {
  TOwned<TwwIntl> intl(new TwwIntl(nullptr));
  EXPECT_THROW(intl->PictureValidationError(nullptr, nullptr), EInvalidOperation);
  bool show = true;
  intl->OnValidationErrorUsingMask = [&](TObject*, TField*, std::string& message, bool& default_action) {
    message = "No such number";
    default_action = show;
  };
  try {
    intl->PictureValidationError(nullptr, nullptr);
    ADD_FAILURE();
  } catch (const EInvalidOperation& error) {
    EXPECT_EQ(error.Message(), "No such number");
  }
  show = false;
  intl->PictureValidationError(nullptr, nullptr);
}

TEST(Intl, DialogButtons) {
  TOwned<TForm> form(new TForm(nullptr));
  TButton* cancel = CreateDialogButton(*form, dbkCancel);
  EXPECT_FALSE(cancel->Visible());
  EXPECT_TRUE(cancel->Cancel());
  EXPECT_EQ(cancel->ModalResult(), mrCancel);
  EXPECT_EQ(cancel->BoundsRect(), (TRect{0, 0, 77, 27}));
  EXPECT_EQ(CreateDialogButton(*form, dbkHelp)->ModalResult(), mrNone);
  GlobalIntl().SetOKCancelBitmapped(false);
  TButton* ok = CreateDialogButton(*form, dbkOK);
  GlobalIntl().SetOKCancelBitmapped(true);
  EXPECT_EQ(dynamic_cast<TBitBtn*>(ok), nullptr);
  EXPECT_EQ(ok->Caption(), "&OK");
  EXPECT_EQ(ok->Height(), 24);
}

// --- Painting -----------------------------------------------------------------------------------------------

class TCell : public TCustomControl {
 public:
  TCell() : TCustomControl(nullptr) { SetBounds(0, 0, 60, 40); }
  std::function<void(TCanvas&)> paint;

 protected:
  void Paint(TCanvas& canvas) override { paint(canvas); }
};

// The smallest rectangle around everything black.
TRect Ink(const std::function<void(TCanvas&)>& paint) {
  TOwned<TCell> cell(new TCell);
  cell->paint = [&](TCanvas& canvas) {
    canvas.FillRect({0, 0, 60, 40}, clWhite);
    canvas.Font.SetColor(clBlack);
    canvas.Brush = {clWhite};
    paint(canvas);
  };
  const TBitmap picture = PictureOf(*cell);
  TRect ink;
  for (int y = 0; y < 40; ++y)
    for (int x = 0; x < 60; ++x)
      if (!SameColor(picture.Pixel(x, y), clWhite, 60)) ink = ink + TRect::Of(x, y, 1, 1);
  return ink;
}

TEST(CellPainting, AlignedText) {
  const auto draw = [](TAlignment alignment, TCellTextOptions options, const char* text = "H", int left = 3) {
    return Ink([=](TCanvas& canvas) { DrawAlignedText(canvas, {5, 0, 55, 40}, left, 2, text, alignment, options); });
  };
  EXPECT_GE(draw(taLeftJustify, {}).Left, 8);
  EXPECT_LE(draw(taLeftJustify, {}).Right, 24);
  EXPECT_GE(draw(taRightJustify, {}).Right, 49);
  EXPECT_LE(draw(taRightJustify, {}).Right, 53);
  EXPECT_NEAR((draw(taCenter, {}).Left + draw(taCenter, {}).Right) / 2, 30, 1);
  EXPECT_GT(draw(taLeftJustify, {ctSingleLine}).Top, draw(taLeftJustify, {}).Top + 5);

  const char* words = "many words in one cell";
  EXPECT_GT(draw(taLeftJustify, {ctWordWrap}, words).Height(), 20);
  EXPECT_LT(draw(taLeftJustify, {ctWordWrap, ctEllipsis}, words).Height(), 20);
  EXPECT_LE(draw(taLeftJustify, {}, words).Right, 55);
  EXPECT_GE(draw(taRightJustify, {}, words, 10).Left, 15);
}

TEST(CellPainting, EllipsisDots) {
  const auto dots = [](int width, TButtonState state) {
    return Ink([=](TCanvas& canvas) { DrawEllipsisButton(canvas, TRect::Of(10, 10, width, 16), state, true); });
  };
  EXPECT_EQ(dots(7, bsUp), (TRect{10, 17, 15, 18}));
  EXPECT_EQ(dots(7, bsDown), (TRect{11, 18, 16, 19}));
  EXPECT_EQ(dots(16, bsUp).Height(), 2);
}

TEST(Keys, ThatChangeAText) {
  for (const int key : {int{VK_BACK}, int{VK_SPACE}, int{VK_DELETE}, int{'A'}, int{VK_NUMPAD0}, 0xBA})
    EXPECT_TRUE(IsTextEditKey(key)) << key;
  for (const int key : {int{VK_TAB}, int{VK_RETURN}, int{VK_LEFT}, int{VK_F1}, int{VK_F12}})
    EXPECT_FALSE(IsTextEditKey(key)) << key;
}

TEST(Keys, PostedWithAModifier) {
  TOwned<TForm> form(new TForm(nullptr));
  auto* edit = new TEdit(form.get());
  edit->SetParent(form.get());
  std::string heard;
  edit->OnKeyDown = [&](TObject*, int& key, TShiftState shift) {
    heard += static_cast<char>(key);
    heard += shift.Has(ssShift) ? '+' : '-';
  };
  edit->OnKeyUp = [&](TObject*, int&, TShiftState) { heard += '.'; };
  PostKeyWithModifier(*edit, 'A', VK_SHIFT);
  EXPECT_EQ(heard, "");
  Settle();
  EXPECT_EQ(heard, "A+.");
  PostKeyWithModifier(*edit, 'A', VK_SHIFT);
  form.reset();
  Settle();  // the control is gone
}

}  // namespace
