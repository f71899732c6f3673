/*
 * Supplies the tests with a dialog that is built from a text, the way an application's forms are.
 * The text is registered under the class name before the tests start, so that New can look it up
 * and create the controls. The published table joins it to the class: a component goes into the
 * member of the same name, and words like OnExit=NameExit find their method. A new member or
 * handler therefore needs its entry in the table as well as its line in the text.
 */
#include "controls/graphic/forms/horse_form_testing.h"

#include "platform/core/published.h"
#include "platform/graphics/image_list.h"

PUBLISHED(THorseForm) {
  COMPONENTS(NameEdit, BreedEdit, MoneyEdit, OkButton, CancelButton, Details);
  HANDLERS(FormCreate, OkClick, NameExit, NameEnter, LabelClick);
}

namespace {

// Deeper lines belong to the one above them, as children or as further properties. The four
// numbers are left, top, width and height within the parent: BreedEdit at 110, 8 in Details at 20,
// 90 stands at 130, 98 in the form, flush with NameEdit.
constexpr std::string_view HorseForm = R"(
# Name, breed and prize money of a horse.
THorseForm HorseForm 40 40 400 232 "Enter a Horse"
  BorderStyle=bsDialog OnCreate=FormCreate ActiveControl=NameEdit Font.Color=darkleather
  TImageList Images Width=32 Height=32
  TfcLabel TitleLabel 20 12 360 26 "Enter This Horse's Details" Font=heading Transparent=yes
  TfcLabel NameLabel 20 54 90 18 "Horse &Name" FocusControl=NameEdit Transparent=yes OnClick=LabelClick
    Font=caption Cursor=crHandPoint
  TwwDBEdit NameEdit 130 50 250 26 "Star" MaxLength=30 TabOrder=0 OnEnter=NameEnter OnExit=NameExit
    Frame.Enabled=yes Frame.MouseEnterSameAsFocus=yes
  TPanel Details 20 90 360 76 "" EdgeColor=line Color=parchment TabOrder=1
    TfcLabel BreedLabel 12 12 80 18 "Breed" Transparent=yes Font=caption
    TwwDBEdit BreedEdit 110 8 240 26 "Connemara" Frame.Enabled=yes Frame.MouseEnterSameAsFocus=yes
    TfcLabel MoneyLabel 12 46 90 18 "Prize Money" Transparent=yes Font=caption
    TwwDBEdit MoneyEdit 110 42 100 26 "12.50" Frame.Enabled=yes UnboundAlignment=taRightJustify
    TfcLabel AgeLabel 236 46 40 18 "Age" Transparent=yes Font=caption
    TwwDBEdit AgeEdit 290 42 60 26 "7" Frame.Enabled=yes Frame.MouseEnterSameAsFocus=yes MaxLength=2
  TmeFocusImage OkButton 110 184 59 32 "    &Ok" Constraints.MinWidth=59
    Images=Images ImageIndexUp=4 ImageIndexOver=33 ImageIndexDisable=42 CaptionAlign=taCenter Default=yes
    ModalResult=1 OnClick=OkClick Font=button FontFocused=button FontFocused.Color=pine TabOrder=2
  TmeFocusImage CancelButton 201 184 89 32 "    C&ancel" Constraints.MinWidth=89
    Images=Images ImageIndexUp=3 ImageIndexOver=32 ImageIndexDisable=44 CaptionAlign=taCenter Cancel=yes
    ModalResult=2 Font=button FontFocused=button FontFocused.Color=pine TabOrder=3
)";

// The comma turns the call into a value, so that it can run while the globals are set up. Nothing
// reads the variable itself.
[[maybe_unused]] const bool Added = (AddDescription("THorseForm", HorseForm), true);

}  // namespace
