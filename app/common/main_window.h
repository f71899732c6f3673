#pragma once

class TForm;

// What the windows inside ask of the main window, which stands above them.
class TMainWindow {
 public:
  virtual TForm& ChildOwner() = 0;                   // owns the windows inside
  virtual void PlaceChildWindow(TForm& window) = 0;  // puts it inside, in the middle below the tool bar
  virtual void ClearBackground() = 0;                // until the album is closed
  virtual void ChildWindowClosed() = 0;

 protected:
  ~TMainWindow() = default;
};

inline TMainWindow* MainWindow = nullptr;  // null before it is created and after its end
