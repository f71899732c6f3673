#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/core/exceptions.h"

// Documents of other programs inside a text. A rich edit always keeps their RTF group as it is and shows their picture.
// Opening and making them takes a server, and no Linux desktop has one: without SetObjectServer a rich edit inserts no
// object and offers nothing for those that it has.

struct EOleError : Exception {
  using Exception::Exception;
};

struct TObjectVerb {
  std::string Name;
  int Number = 0;      // kPrimaryVerb and above are for people, those below it for programs
  bool InMenu = true;  // meant for the menu of the text around it
};
constexpr int kPrimaryVerb = 0, kShowVerb = -1;

class TEmbeddedObject {
 public:
  virtual ~TEmbeddedObject() = default;

  virtual std::string UserType() const = 0;  // "Drawing"
  virtual std::vector<TObjectVerb> Verbs() const = 0;
  virtual void DoVerb(int number) = 0;  // raises when it fails

  // The dialog about its view, icon and link. `location` names the document around it. True: confirmed.
  virtual bool ShowProperties(const std::string& caption, const std::string& location) = 0;

  // The server calls this whenever the object has been saved in its own program, with its new RTF group.
  std::function<void(const std::string& group)> OnSave;
};

class TObjectServer {
 public:
  virtual ~TObjectServer() = default;

  virtual std::shared_ptr<TEmbeddedObject> Open(const std::string& group) = 0;  // null: none of its kind

  struct TChoice {
    std::string Group;   // empty: cancelled
    bool Blank = false;  // made new, not from a file: it is opened at once
  };
  virtual TChoice AskForObject() = 0;
};

TObjectServer* ObjectServer();
void SetObjectServer(TObjectServer* server);  // null: none
