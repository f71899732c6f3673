#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/core/description.h"

// What the two forms of descriptions, text and binary, have in common. Also for whoever builds from a stream
// in a way of his own.

// Builds what a description says, one component and one property after the other.
class TDescriptionReader {
 public:
  TDescriptionReader(TComponent& root, TReadError on_error) : root_(root), on_error_(on_error) {}

  TComponent* Begin(std::string_view type, const std::string& name, TComponent* parent);  // no parent: the root
  // An error names the element of the path at which it arose. One that the component's ReadUnpublished raises ends the
  // reading without a word to `on_error`.
  void SetProperty(TComponent& component, const std::string& path, const TValue& value);
  void Finish();  // references and Loaded

 private:
  void Set(TComponent& component, const std::string& path, const TValue& value);
  void Offer(TComponent& component, const std::string& path, std::size_t end, const TValue& value);
  template <class F>
  void Reported(TComponent& component, F read);

  TComponent& root_;
  TReadError on_error_;
  std::vector<TComponent*> all_;
  std::string prop_name_;  // for the message of an error
  bool can_handle_exceptions_ = true;
};

// What a component stores, in the kinds of values that descriptions have.
using TStoredProperties = std::vector<std::pair<std::string, TValue>>;
TStoredProperties StoredProperties(const TComponent& root, const TComponent& component);

// What WriteComponent wrote, to be looked at before anything is created. Raises EReadError for a damaged stream.
struct TStoredComponent {
  std::string Class, Name;
  TStoredProperties Properties;
  std::vector<TStoredComponent> Children;
};
TStoredComponent ReadStoredComponent(TStream& stream);
