#pragma once

#include "controls/graphic/tree/tree_nodes.h"
#include "platform/ui/hint.h"

// A hint that lies over a control and stays while one clicks there.
class TfcSeeThroughHint : public THintWindow, TInputObserver {
  CLASS_OF(TfcSeeThroughHint, THintWindow)
 public:
  explicit TfcSeeThroughHint(TWinControl& below);  // which owns it
  void ActivateHint(const TRect& screen, const std::string& hint) override;

 private:
  bool Observe(const TInput& input) override;
};

// The whole text of a node that the tree's edge cuts off, in the node's own place.
class TfcTreeHintWindow : public TfcSeeThroughHint {
  CLASS_OF(TfcTreeHintWindow, TfcSeeThroughHint)
 public:
  explicit TfcTreeHintWindow(TfcTreeNode& node);
  TfcTreeNode* Node() const { return node_.Get(); }

 protected:
  void Paint(TCanvas& canvas) override;

 private:
  TfcNodeRef node_;
};
