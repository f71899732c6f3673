#pragma once

#include <vector>

#include "platform/core/component.h"

// The rule for whoever calls a handler and has more to do afterwards. A handler may close, free or rearrange anything,
// so what was begun goes on only while the component is as it was:
//
//   const TUndisturbed still(this, Rearrangements());
//   OnCalcCellColors(this, field, ...);
//   if (!still) return;  // fields, columns and their numbers from before mean nothing now
//
// The component counts each change after which its parts may be others: its dataset opens or closes, columns or nodes
// come, go or move. Its own memory stays until the end of the block, as with TBusy.
class TUndisturbed {
 public:
  explicit TUndisturbed(TComponent* component) : TUndisturbed(component, Never) {}  // nothing but its end disturbs it
  TUndisturbed(TComponent* component, const unsigned& changes)
      : busy_(component), component_(component), changes_(changes), seen_(changes) {}
  TUndisturbed(TComponent*, const unsigned&&) = delete;

  explicit operator bool() const { return !component_->Is(csDestroying) && changes_ == seen_; }

 private:
  static constexpr unsigned Never = 0;
  TBusy busy_;
  const TComponent* component_;
  const unsigned& changes_;
  unsigned seen_;
};

// The same rule for a list of other components: go through these, and leave out those that have become null.
template <class T>
std::vector<TRef<T>> RefsTo(const std::vector<T*>& components) {
  return {components.begin(), components.end()};
}
