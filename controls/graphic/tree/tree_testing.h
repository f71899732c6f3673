/*
 * Lets a test write a tree down as one line of text, build it, read it back in the same form, and
 * send the mouse to a chosen part of a node. Plant and Outline share that form, so a test can
 * compare the tree after some action with a plain string.
 */
#pragma once

#include <sstream>

#include "controls/graphic/tree/tree_view.h"
#include "platform/ui/testing.h"

// "Horses( Biscuit Star ) Shows": nodes without blanks in their texts, children in brackets.
inline void Plant(TfcTreeNodes& nodes, const std::string& outline) {
  std::istringstream words(outline);
  TfcTreeNode* parent = nullptr;
  for (std::string word; words >> word;) {
    // Goes back up one level, so each closing bracket needs an opening one before it.
    if (word == ")")
      parent = parent->Parent();
    else if (word.back() == '(')
      parent = nodes.AddChild(parent, word.substr(0, word.size() - 1));
    else
      nodes.AddChild(parent, word);
  }
}

inline std::string Outline(const TfcTreeNode* first) {
  std::string text;
  for (const TfcTreeNode* node = first; node; node = node->GetNextSibling())
    text +=
        (node == first ? "" : " ") + node->Text() + (node->Count() ? "( " + Outline(node->GetFirstChild()) + " )" : "");
  return text;
}

constexpr const char* Stable =
    "Horses( Biscuit Star ) Classes( Fences( Jumper Hunter ) Flat( Pleasure ) ) Shows( Fair )";

// The middle of that part of the node's row, in the tree's client area.
inline TPoint PlaceOf(TfcTreeNode& node, THitTest part = htOnLabel) {
  const TRect row = node.DisplayRect(false);
  const int y = (row.Top + row.Bottom) / 2;
  std::vector<int> places;
  for (int x = 0; x < row.Right; ++x)
    if (node.TreeView().GetHitTestInfoAt(x, y).Has(part)) places.push_back(x);
  // With no x in the row that hits the part, at(0) throws std::out_of_range, so the test stops
  // here.
  return {places.at(places.size() / 2), y};
}

inline void MoveMouseTo(TfcTreeNode& node, THitTest part = htOnLabel) {
  MoveMouse(node.TreeView().ClientToScreen(PlaceOf(node, part)));
}
