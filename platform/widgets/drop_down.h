#pragma once

#include <functional>
#include <optional>

#include "platform/ui/input.h"
#include "platform/widgets/list_box.h"

// How a combo shows its text and list.
enum TComboBoxStyle { csDropDown, csSimple, csDropDownList, csOwnerDrawFixed, csOwnerDrawVariable };
ENUM_NAMES(TComboBoxStyle, csDropDown, csSimple, csDropDownList, csOwnerDrawFixed, csOwnerDrawVariable)

// The list, calendar or grid that hangs below a field while it is open. It is a window of its own that never has the
// focus: the field keeps it and hands keys on. No hint shows meanwhile.
//
//   void DropDown() { drop_down_.Show(*list_); }
//   void CloseUp(bool accept) { drop_down_.Hide(); ... }
//   void CancelMode(TControl* sender) override { if (!drop_down_.Owns(sender)) CloseUp(true); }  // pressed elsewhere
//   void FocusLost() override { CloseUp(true); ... }
//   TDropDown drop_down_{*this, [this] { CloseUp(true); }};
class TDropDown : TInputObserver {
 public:
  // `close` is called when the window around the field is moved or sized, after that event.
  TDropDown(TWinControl& field, std::function<void()> close) : field_(field), close_(std::move(close)) {}
  ~TDropDown() override { Hide(); }

  // Flush below the field, or above it where there is no room below; inside the screen. `popup` has its size and no
  // parent.
  void Show(TWinControl& popup);
  void Hide();
  bool Shown() const { return static_cast<bool>(popup_); }

  bool Owns(const TControl* control) const;  // the field, the popup, or something in one of them

  // Whether the press that opened it has gone on to choose. A hand that trembles at the edge of the list does not.
  bool DragHasBegun() const;

 private:
  bool Observe(const TInput& input) override;
  TWinControl& field_;
  std::function<void()> close_;
  TRef<TWinControl> popup_;
  TPoint opened_at_;           // where the mouse was
  std::optional<bool> hints_;  // whether the program showed any before
};

// The plain list that hangs below a field.
class TDropDownList : public TCustomListBox {
  CLASS_OF(TDropDownList, TCustomListBox)
 public:
  explicit TDropDownList(TComponent* owner);

  std::function<void()> OnPick;  // a row was chosen with the mouse

 protected:
  void PaintBorder(TCanvas& canvas) override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  bool pressed_ = false;  // on a row, not on the scroll bar
};
