#pragma once

#include <string>

class TForm;

// What the book and the windows inside ask of the main window, which stands above them all.
class TMainWindow {
 public:
  virtual std::string Reader() const = 0;  // whose book is open; empty: nobody's
  virtual void ReaderGone() = 0;           // the rider was deleted, here or in another copy of the program
  virtual void ListUser() = 0;             // the current row of Users gets its entry in the users menu

  // Closes the journal, the photo album and the show results; what is being written in them is saved or not, as the
  // user says. With `reopen`, ReopenChildWindows brings back those that were open, for whoever is then the user.
  virtual void CloseChildWindows(bool reopen) = 0;
  virtual void ReopenChildWindows() = 0;

  virtual TForm& ChildOwner() = 0;                   // owns the windows inside
  virtual void PlaceChildWindow(TForm& window) = 0;  // puts it inside, in the middle below the tool bar
  virtual void ClearBackground() = 0;                // until the album is closed
  virtual void ChildWindowClosed() = 0;

 protected:
  ~TMainWindow() = default;
};

inline TMainWindow* MainWindow = nullptr;  // null before it is created and after its end
