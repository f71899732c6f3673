#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/core/exceptions.h"

class TwwCustomRichEdit;

// Documents of other programs inside a text. A rich edit always keeps their RTF group as it is and shows their picture.
// Opening and making them takes a server, and no Linux desktop has one: without SetObjectServer a rich edit inserts no
// object and offers nothing for those that it has.

struct EOleError : Exception {
  using Exception::Exception;
};

struct TObjectVerb {
  std::string Name;
  int Number = 0;      // PrimaryVerb and above are for people, those below it for programs
  bool InMenu = true;  // meant for the menu of the text around it
};
constexpr int PrimaryVerb = 0, ShowVerb = -1;

// Of an object that shows a file, and does not hold it. What fails raises.
class TObjectLink {
 public:
  virtual ~TObjectLink() = default;

  virtual std::string Source() const = 0;
  virtual void SetSource(const std::string& name) = 0;
  virtual bool Automatic() const = 0;  // follows its file without being asked to
  virtual void SetAutomatic(bool value) = 0;
  virtual void Update() = 0;
};

class TwwOleUILinkInfo;

class TEmbeddedObject {
 public:
  virtual ~TEmbeddedObject() = default;

  virtual std::string UserType() const = 0;  // "Drawing"
  virtual std::vector<TObjectVerb> Verbs() const = 0;
  virtual void DoVerb(int number) = 0;  // raises when it fails

  virtual TObjectLink* Link() { return nullptr; }

  // The dialog about its view and icon, and with `link` about that. `location` names the document around it. True:
  // confirmed.
  virtual bool ShowProperties(const std::string& caption, const std::string& location, TwwOleUILinkInfo* link) = 0;

  // The server calls this whenever the object has been saved in its own program, with its new RTF group.
  std::function<void(const std::string& group)> OnSave;
};

// What that dialog may do with a link. Failures are told to the user, and do not end the dialog.
class TwwOleUILinkInfo {
 public:
  TwwOleUILinkInfo(TwwCustomRichEdit& edit, TEmbeddedObject& linked) : edit_(edit), object_(linked) {}

  std::string GetLinkSource() const { return object_.Link()->Source(); }
  bool SetLinkSource(const std::string& name, bool valid);  // and updates the object. False: it stays as it was
  bool GetLinkUpdateOptions() const { return object_.Link()->Automatic(); }
  void SetLinkUpdateOptions(bool automatic);  // the text is Modified then
  void OpenLinkSource();
  void UpdateLink();
  void CancelLink();  // says that it can't

 private:
  TwwCustomRichEdit& edit_;
  TEmbeddedObject& object_;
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
