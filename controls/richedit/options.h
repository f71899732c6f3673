#pragma once

#include "platform/core/names.h"
#include "platform/core/set.h"
#include "platform/graphics/color.h"

// The choices that a rich edit publishes. Descriptions store their names.

enum TwwRichEditPopupOption {
  rpoPopupEdit,  // also F2
  rpoPopupCut,
  rpoPopupCopy,
  rpoPopupPaste,
  rpoPopupBold,
  rpoPopupItalic,
  rpoPopupUnderline,
  rpoPopupFont,
  rpoPopupBullet,
  rpoPopupParagraph,
  rpoPopupTabs,
  rpoPopupFind,
  rpoPopupReplace,
  rpoPopupInsertObject,
  rpoPopupMSWordSpellCheck  // adds no item
};
ENUM_NAMES(TwwRichEditPopupOption, rpoPopupEdit, rpoPopupCut, rpoPopupCopy, rpoPopupPaste, rpoPopupBold, rpoPopupItalic,
           rpoPopupUnderline, rpoPopupFont, rpoPopupBullet, rpoPopupParagraph, rpoPopupTabs, rpoPopupFind,
           rpoPopupReplace, rpoPopupInsertObject, rpoPopupMSWordSpellCheck)
using TwwRichEditPopupOptions = TSet<TwwRichEditPopupOption>;
constexpr TwwRichEditPopupOptions DefaultPopupOptions =
    TwwRichEditPopupOptions::FromBits((2u << rpoPopupMSWordSpellCheck) - 1) -
    TwwRichEditPopupOptions{rpoPopupBold, rpoPopupItalic, rpoPopupUnderline};

// Of the full-window editor.
enum TwwRichEditOption {
  reoShowLoad,
  reoShowSaveAs,
  reoShowSaveExit,
  reoShowPrint,
  reoShowPageSetup,
  reoShowFormatBar,
  reoShowToolBar,
  reoShowStatusBar,
  reoShowHints,
  reoShowRuler,
  reoShowInsertObject,
  reoCloseOnEscape,  // else Escape undoes
  reoFlatButtons,
  reoShowSpellCheck,  // stored only: the editor never offers it
  reoShowMainMenuIcons,
  reoShowJustifyButton,
  reoUseBackColor,   // the control's colour behind the text
  reoNoConfirmation  // closing takes the changes without a question
};
ENUM_NAMES(TwwRichEditOption, reoShowLoad, reoShowSaveAs, reoShowSaveExit, reoShowPrint, reoShowPageSetup,
           reoShowFormatBar, reoShowToolBar, reoShowStatusBar, reoShowHints, reoShowRuler, reoShowInsertObject,
           reoCloseOnEscape, reoFlatButtons, reoShowSpellCheck, reoShowMainMenuIcons, reoShowJustifyButton,
           reoUseBackColor, reoNoConfirmation)
using TwwRichEditOptions = TSet<TwwRichEditOption>;
constexpr TwwRichEditOptions DefaultEditorOptions =
    TwwRichEditOptions::FromBits((2u << reoShowMainMenuIcons) - 1) - TwwRichEditOptions{reoShowLoad, reoShowSaveAs};

enum TwwRichEditOleOption { reoAdjustPopupMenu /* a selected object adds its items */, reoDisableOLE };
ENUM_NAMES(TwwRichEditOleOption, reoAdjustPopupMenu, reoDisableOLE)
using TwwRichEditOleOptions = TSet<TwwRichEditOleOption>;

enum TwwMeasurementUnits { muInches, muCentimeters };
ENUM_NAMES(TwwMeasurementUnits, muInches, muCentimeters)

// Not 2.54: stored margins and indents were typed with this one, and read the same with it.
constexpr double CentimetersPerInch = 2.537;
constexpr int TwipsPerInch = 1440;
constexpr int MaxMeasurement = 22 * TwipsPerInch;  // of indents, spaces and tab stops

enum TwwRichEditWidth { rewWindowSize, rewPrinterSize };
ENUM_NAMES(TwwRichEditWidth, rewWindowSize, rewPrinterSize)

// What SetParagraphFormat changes.
enum TwwParagraphPart {
  rpoAlignment,
  rpoBullet,
  rpoOffset,
  rpoRightIndent,
  rpoStartIndent,
  rpoTabs,
  rpoSpaceBefore,
  rpoSpaceAfter,
  rpoLineSpacing
};
using TwwParagraphParts = TSet<TwwParagraphPart>;

constexpr TColor NoHighlight = static_cast<TColor>(-1);
