#pragma once

#include "controls/services/properties_by_name.h"
#include "platform/data/field.h"
#include "platform/ui/action.h"
#include "platform/ui/hint.h"
#include "platform/widgets/custom_grid.h"

// The settings and events of data grids.

enum TwwDBGridOption {
  dgEditing,  // in the cells, and with Insert, Ctrl+Delete and Down on the last row
  dgAlwaysShowEditor,
  dgTitles,
  dgIndicator,     // a column at the left marks the current record
  dgColumnResize,  // titles can be dragged: their borders size, they themselves move
  dgColLines,
  dgRowLines,
  dgTabs,                 // Tab goes from cell to cell
  dgRowSelect,            // one chooses whole rows
  dgAlwaysShowSelection,  // the choice shows without the focus, too
  dgConfirmDelete,
  dgCancelOnExit,  // leaving a new record without any entry takes it back
  dgWordWrap,
  dgPerfectRowFit,  // for form designers: the grid's height becomes that of whole rows
  dgMultiSelect,
  dgShowFooter,
  dgFooter3DCells,      // each footer text in a sunken frame
  dgNoLimitColSize,     // columns may be narrower than their titles
  dgTrailingEllipsis,   // too long texts end in dots
  dgShowCellHint,       // too long texts show in full under the mouse
  dgTabExitsOnLastCol,  // Tab on the last cell of a row leaves the grid
  dgFixedResizable,
  dgFixedEditable,
  dgProportionalColResize,
  dgRowResize,
  dgRowLinesDisableFixed,  // no lines between rows in fixed columns, and without dgRowLines no room for them
  dgColLinesDisableFixed,  // no lines between fixed columns
  dgFixedProportionalResize,
  dgHideBottomDataLine,  // no dark lines below the cells of fixed columns
  dgDblClickColSizing    // a double click at a title's right border fits the column to what it shows
};
ENUM_NAMES(TwwDBGridOption, dgEditing, dgAlwaysShowEditor, dgTitles, dgIndicator, dgColumnResize, dgColLines,
           dgRowLines, dgTabs, dgRowSelect, dgAlwaysShowSelection, dgConfirmDelete, dgCancelOnExit, dgWordWrap,
           dgPerfectRowFit, dgMultiSelect, dgShowFooter, dgFooter3DCells, dgNoLimitColSize, dgTrailingEllipsis,
           dgShowCellHint, dgTabExitsOnLastCol, dgFixedResizable, dgFixedEditable, dgProportionalColResize, dgRowResize,
           dgRowLinesDisableFixed, dgColLinesDisableFixed, dgFixedProportionalResize, dgHideBottomDataLine,
           dgDblClickColSizing)
using TwwDBGridOptions = TSet<TwwDBGridOption>;

enum TwwDBGridKeyOption {
  dgEnterToTab,   // Enter does what Tab does
  dgAllowDelete,  // Ctrl+Delete deletes the record
  dgAllowInsert   // Insert, and Down on the last record, begin a new one
};
ENUM_NAMES(TwwDBGridKeyOption, dgEnterToTab, dgAllowDelete, dgAllowInsert)
using TwwDBGridKeyOptions = TSet<TwwDBGridKeyOption>;

// With dgMultiSelect a click with Ctrl or Shift selects a record, or takes that back.
enum TwwMultiSelectOption {
  msoAutoUnselect,  // a plain click selects its record alone
  msoShiftSelect    // a click with Shift selects all from the record clicked before
};
ENUM_NAMES(TwwMultiSelectOption, msoAutoUnselect, msoShiftSelect)
using TwwMultiSelectOptions = TSet<TwwMultiSelectOption>;

// Which controls edit the cells.
enum TwwEditControlOption {
  ecoCheckboxSingleClick,  // one click changes a check box, not two
  ecoSearchOwnerForm,      // the controls are among the components of the grid's owner, not of its parent form
  ecoDisableCustomControls,
  ecoDisableDateTimePicker,
  ecoDisableEditorIfReadOnly
};
ENUM_NAMES(TwwEditControlOption, ecoCheckboxSingleClick, ecoSearchOwnerForm, ecoDisableCustomControls,
           ecoDisableDateTimePicker, ecoDisableEditorIfReadOnly)
using TwwEditControlOptions = TSet<TwwEditControlOption>;

enum TwwGridLineStyle { glsSingle, gls3D, glsDynamic /* single on white */ };
ENUM_NAMES(TwwGridLineStyle, glsSingle, gls3D, glsDynamic)

// What is right of the last column: plain background, the titles' colour beside the titles, or all the way down.
enum TwwPadColumnStyle { pcsPlain, pcsPadHeader, pcsPadHeaderAndData };
ENUM_NAMES(TwwPadColumnStyle, pcsPlain, pcsPadHeader, pcsPadHeaderAndData)

enum TwwIndicatorColor { icBlack, icYellow };
ENUM_NAMES(TwwIndicatorColor, icBlack, icYellow)

enum TwwMemoAttribute {
  mSizeable,  // the memo dialog can be resized
  mWordWrap,
  mGridShow,  // cells show the beginning of the text in place of "(Memo)"
  mViewOnly,
  mDisableDialog
};
ENUM_NAMES(TwwMemoAttribute, mSizeable, mWordWrap, mGridShow, mViewOnly, mDisableDialog)
using TwwMemoAttributes = TSet<TwwMemoAttribute>;

enum TwwDittoDirection { wwDittoPrior, wwDittoNext, wwDittoPriorOrNext };
ENUM_NAMES(TwwDittoDirection, wwDittoPrior, wwDittoNext, wwDittoPriorOrNext)
enum TwwDittoOption { wwdoSkipBlobFields, wwdoSkipReadOnlyFields, wwdoSkipHiddenFields };
ENUM_NAMES(TwwDittoOption, wwdoSkipBlobFields, wwdoSkipReadOnlyFields, wwdoSkipHiddenFields)
using TwwDittoOptions = TSet<TwwDittoOption>;

// --- Settings objects --------------------------------------------------------------------------------------

class TwwGridLineColors : public TPersistent {
  CLASS_OF(TwwGridLineColors, TPersistent)
 public:
  explicit TwwGridLineColors(TControl& grid) : grid_(grid) {}

  TColor DataColor() const { return data_; }  // between cells
  void SetDataColor(TColor color) { Change(data_, color); }
  TColor HighlightColor() const { return highlight_; }  // the light side of raised and sunken lines
  void SetHighlightColor(TColor color) { Change(highlight_, color); }
  TColor ShadowColor() const { return shadow_; }  // the dark side of those lines
  void SetShadowColor(TColor color) { Change(shadow_, color); }
  TColor FixedColor() const { return fixed_; }  // around titles and fixed columns
  void SetFixedColor(TColor color) { Change(fixed_, color); }

 private:
  void Change(TColor& member, TColor color) {
    member = color;
    grid_.Invalidate();
  }
  TControl& grid_;
  TColor data_ = clSilver, highlight_ = clBtnHighlight, shadow_ = clBtnShadow, fixed_ = clBlack;
};

// Keys that copy what the neighbouring record has.
class TwwDittoAttributes : public TPersistent {
  CLASS_OF(TwwDittoAttributes, TPersistent)
 public:
  TwwDittoDirection DittoDirection() const { return direction_; }
  void SetDittoDirection(TwwDittoDirection direction) { direction_ = direction; }
  TShortCut ShortCutDittoField() const { return field_key_; }
  void SetShortCutDittoField(TShortCut key) { field_key_ = key; }
  TShortCut ShortCutDittoRecord() const { return record_key_; }
  void SetShortCutDittoRecord(TShortCut key) { record_key_ = key; }
  TwwDittoOptions Options() const { return options_; }
  void SetOptions(TwwDittoOptions options) { options_ = options; }

 private:
  TwwDittoDirection direction_ = wwDittoPrior;
  TShortCut field_key_ = scNone, record_key_ = scNone;
  TwwDittoOptions options_;
};

// --- Events ------------------------------------------------------------------------------------------------

// What is about to be painted, and what has been. OnBeforeDrawCell may switch parts of it off.
struct TwwCustomDrawGridCellInfo {
  TRect Rect;
  TField* Field = nullptr;  // null in the indicator column
  TGridDrawState State;
  int DataCol = 0;  // -1: the indicator column
  int DataRow = 0;  // -1: the titles
  bool DrawBackground = true, DrawTopHighlight = true, DrawBottomLine = true, DrawContents = true;
};

struct TwwTitleImageAttributes {
  int ImageIndex = -1;  // in TitleImageList; -1: none
  TAlignment Alignment = taRightJustify;
  int Margin = 3;
};

// The hint over a cell whose text does not fit.
class TwwGridHintWindow : public THintWindow {
  CLASS_OF(TwwGridHintWindow, THintWindow)
 public:
  using THintWindow::THintWindow;
  TField* Field = nullptr;
  bool WordWrap = true;
  TAlignment Alignment = taLeftJustify;
  TRef<TWinControl> Grid;  // gets what the mouse does on the hint, which covers its cell

  void WndProc(TMessage& message) override;

 protected:
  void Paint(TCanvas& canvas) override;
};

// Handlers that paint do so on the canvas they get, or on the grid's GetDrawCanvas().
using TCalcCellColorsEvent = TEvent<TObject*, TField*, TGridDrawState, bool /*highlight*/, TFont&, TBrush&>;
inline TCalcCellColorsEvent GetOnCalcCellColorsEvent(const TObject* grid) {  // unassigned for anything else
  return GetEventByName<TCalcCellColorsEvent>(grid, "OnCalcCellColors");
}
using TwwDrawDataCellEvent = TEvent<TObject*, const TRect&, TField*, TGridDrawState>;
using TwwCalcTitleAttributesEvent = TEvent<TObject*, const std::string& /*field*/, TFont&, TBrush&, TAlignment&>;
using TwwDrawTitleCellEvent = TEvent<TObject*, TCanvas&, TField*, const TRect&, bool& /*default drawing*/>;
using TwwDrawGroupHeaderCellEvent = TEvent<TObject*, TCanvas&, const std::string& /*group*/, const TRect&, bool&>;
using TwwCalcTitleImageEvent = TEvent<TObject*, TField*, TwwTitleImageAttributes&>;
using TwwTitleButtonClickEvent = TEvent<TObject*, const std::string& /*field, or group*/>;
using TwwCheckValueEvent = TEvent<TObject*, bool /*passes the picture mask*/>;
using TwwColumnMovedEvent = TEvent<TObject*, int /*from*/, int /*to*/>;
using TwwColumnEvent = TEvent<TObject*, int>;
using TwwDrawFooterCellEvent =
    TEvent<TObject*, TCanvas&, const TRect&, TField*, const std::string& /*text*/, bool& /*default drawing*/>;
using TwwFieldEvent = TEvent<TObject*, TField*>;
using TwwURLOpenEvent = TEvent<TObject*, std::string& /*link*/, TField*, bool& /*use default*/>;
using TwwDrawCellEvent = TEvent<TObject*, TwwCustomDrawGridCellInfo&>;
using TwwDittoEvent = TEvent<TObject*, TDataSet*, TField*, std::string& /*value*/, bool& /*allow*/>;
using TwwCreateHintWindowEvent = TEvent<TObject*, TwwGridHintWindow*, TField*, const TRect&, bool& /*word wrap*/,
                                        int& /*max width*/, int& /*max height*/, bool& /*do default*/>;
