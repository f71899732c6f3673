// Published properties and form descriptions.
#include <gtest/gtest.h>

#include "controls/graphic/forms/horse_form_testing.h"
#include "platform/core/published.h"
#include "platform/ui/testing.h"

namespace {

TEST(Published, DescriptionCreatesTheForm) {
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  EXPECT_EQ(form->Components().size(), 13u);  // twelve controls and a list of pictures
  EXPECT_EQ(form->Caption(), "Enter a Horse");
  EXPECT_EQ(form->BreedEdit->Parent(), form->Details);
  // The parent is the panel around the edit, but the owner is the form, however deep the control
  // lies. This is why Components also counts what is inside Details.
  EXPECT_EQ(form->BreedEdit->Owner(), form.get());
  EXPECT_TRUE(form->BreedEdit->Frame().Enabled());
  EXPECT_EQ(form->NameEdit->MaxLength(), 30);
  EXPECT_EQ(form->OkButton->Images(), form->FindComponent("images"));
  // OnCreate has run by now, but the focus handlers wait until the form is shown.
  EXPECT_EQ(form->log, "create ");
  form->Show();
  Click(*form->OkButton);
  EXPECT_EQ(form->log, "create enter exit ok ");
}

TEST(Published, ReadAndWrittenByName) {
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  TObject& edit = *form->NameEdit;
  // Names of properties are found in any letter case.
  EXPECT_EQ(GetProperty(edit, "maxlength").AsInteger, 30);
  EXPECT_TRUE(SetProperty(edit, "MaxLength", 5));
  EXPECT_EQ(form->NameEdit->MaxLength(), 5);
  // A dot leads into an object that the property holds: the value is set on the edit's Frame, not
  // on the edit.
  EXPECT_TRUE(SetProperty(edit, "Frame.Transparent", true));
  EXPECT_TRUE(form->NameEdit->Frame().Transparent());
  // A word is translated by the type of the property that receives it, here into a colour.
  EXPECT_TRUE(SetProperty(edit, "Font.Color", TValue::OfWord("clRed")));
  EXPECT_EQ(form->NameEdit->Font().Color(), clRed);
  EXPECT_EQ(FindProperty(edit, "Color")->Type->Name, "TColor");
  EXPECT_FALSE(SetProperty(edit, "OnCalcCellColors", 1));  // absent
  // A property that does not exist only gives false, but a word that its type does not know
  // raises.
  EXPECT_THROW(SetProperty(edit, "Align", TValue::OfWord("alSideways")), EConvertError);
  EXPECT_TRUE(edit.InheritsFrom("tcustomedit"));

  // An event goes by name too, and can be found again by its handler.
  const TAnyEvent click = GetProperty(*form->OkButton, "OnClick").AsEvent;
  EXPECT_TRUE(SetProperty(*form->CancelButton, "OnClick", click));
  // The event carries over the form's method, so the form can still name the handler although
  // another button now calls it. A description needs that name to write the event.
  EXPECT_EQ(form->ClassType().HandlerName(*form, form->CancelButton->OnClick), "OkClick");
}

// A component that still understands an older layout of its properties.
class TOldTimer : public TComponent {
  CLASS_OF(TOldTimer, TComponent)
 public:
  using TComponent::TComponent;
  std::string seen;
  // Called with the full dotted name for what the tables do not have. True claims the property;
  // false lets the reading fail with an error.
  bool ReadUnpublished(std::string_view name, const TValue& value) override {
    seen += std::string(name) + "=" + value.AsText + " ";
    return name == "Style.Colour" || name == "Data";
  }
};
PUBLISHED(TOldTimer) {}

TEST(Published, UnrecognisedGoesToTheComponentFirst) {
  TForm form(nullptr);
  ReadDescription(form, "TForm Form1 0 0 10 10\n  TOldTimer Old Style.Colour=red Data=x\n");
  EXPECT_EQ(static_cast<TOldTimer*>(form.FindComponent("Old"))->seen, "Style.Colour=red Data=x ");

  TForm other(nullptr);
  try {
    // Speed is offered to the component too, which answers false. The message then names the
    // component and the property, so that the faulty line can be found.
    ReadDescription(other, "TForm Form2 0 0 10 10\n  TOldTimer Old Speed=3\n");
    FAIL() << "the unknown property was accepted";
  } catch (const EReadError& error) {
    EXPECT_EQ(error.Message(), "Error reading Old.Speed: Property does not exist");
  }
}

TEST(Published, NamedSetsOfProperties) {
  TOwned<TForm> form(new TForm(nullptr));
  // A word with "+" puts in a named set of properties, and a deeper indented line goes on with the
  // same component. "@Height" takes the height just given, 32.
  ReadDescription(*form, "TForm F\n  TmeFocusImage B 0 0 71 32 +on_leather\n      +ok ImageIndexOver=2 Tag=@Height\n");
  auto& button = dynamic_cast<TmeFocusImage&>(*form->FindComponent("B"));
  EXPECT_EQ(button.Constraints().MaxWidth, 71) << "from a set inside a set";
  EXPECT_EQ(GetProperty(button, "ImageIndexUp").AsInteger, 4);
  // Values are set in the order they are read, so the 2 written after "+ok" replaces the one from
  // the set. Before it, the set would win.
  EXPECT_EQ(GetProperty(button, "ImageIndexOver").AsInteger, 2) << "what follows a set holds over it";
  EXPECT_EQ(GetProperty(button, "Tag").AsInteger, 32);
  // "on" is only the beginning of a known name, and a set must be named in full.
  EXPECT_THROW(ReadDescription(*form, "TForm F +on"), EReadError);
}

TEST(Published, WrittenTextReadsBack) {
  TOwned<THorseForm> form(New<THorseForm>(nullptr));
  // A letter beyond ASCII and double quotes inside the text: both need care from the writer, since
  // quotes also mark where a text ends.
  form->NameEdit->SetText(
      "Fl\xFC"
      "gel \"Ace\"");
  const std::string text = WriteDescription(*form);
  // Made with plain new, not New, which would fill the form from its registered description. All
  // that the copy has must come from the written text.
  TOwned<THorseForm> copy(new THorseForm(nullptr));
  ReadDescription(*copy, text);
  EXPECT_EQ(copy->NameEdit->Text(),
            "Fl\xFC"
            "gel \"Ace\"");
  // Comparing the second text with the first also covers the properties that are not checked one
  // by one.
  EXPECT_EQ(WriteDescription(*copy), text);
}

}  // namespace
