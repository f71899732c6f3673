#pragma once

#include <string>

#include "app/book/book_window.h"
#include "app/common/main_window.h"
#include "app/hover_menus.h"
#include "platform/ui/form.h"

class TCoolItem95;
class TCoolItemSeparator2000;
class TCoolWindowMain;
class TCoolWindowPopup;
class TElDailyTipDialog;
class TfcLabel;
class TMDIWallpaper;
class TmeFocusImage;
class TOpenPictureDialog;

// The main window: a tool bar with three drop-down menus, where every command of the program starts. The journal, the
// photo album and the show results open inside it; every other window is a dialog.
//
// The change of riders and the commands about them are in user_commands.cpp, those about the background in
// background.cpp, and what leads out of the program is in links.cpp.
class TMainForm : public TForm, public TMainWindow, public TBookWindow {
  CLASS_OF(TMainForm, TForm)
 public:
  explicit TMainForm(TComponent* owner);
  ~TMainForm() override;

  // Shows the tip and the wizard once the window shows and the splash has gone, and opens the book of an only user.
  void WMStartUp();
  bool UsePasswords = false;  // new users are asked for a password
  bool ShowTips = true, WizardRan = false;

  // --- Whose book is open (user_commands.cpp) ------------------------------------------------------------------
  std::string CurrentUser;                 // empty: nobody's
  TCoolItem95* CurrentUserItem = nullptr;  // in the users menu
  std::string Reader() const override { return CurrentUser; }
  void ReaderGone() override;
  void ListUser() override;
  // Removes the password of the user whom the settings name in a line "Forgotten=Anna" under [Passwords], and the line.
  void TakeOffForgottenPassword();

  // --- Users menu ----------------------------------------------------------------------------------------------
  TCoolItem95* AddUserItem();                    // for the current row of Users; the entry it has gets its present name
  void RemoveUserItem(const std::string& name);  // hides it
  void LayoutUsersMenu();                        // in columns that end where the screen does, of 30 entries at most
  void PromptForUser();                          // leads to choosing a user, or to adding the first one

  // --- Windows inside ------------------------------------------------------------------------------------------
  enum TChildWindow { cwJournal, cwPhotos, cwShows };
  using TChildWindows = TSet<TChildWindow>;
  // Asks whether to save what is being written in the windows inside. False: the user goes on writing.
  bool SettleChildWindows();
  TChildWindows CloseChildWindows();  // answers those that were open
  TForm& ChildOwner() override { return *this; }
  void PlaceChildWindow(TForm& window) override;
  void ChildWindowClosed() override { LoadBackground(false); }

  // --- Background ----------------------------------------------------------------------------------------------
  void LoadBackground(bool use_default);  // the current user's, or the program's own
  void ClearBackground() override;        // none
  void ShowBackgroundDialog();

  // --- Components and their handlers ---------------------------------------------------------------------------
  TfcLabel* TitleLabel = nullptr;
  TCoolWindowMain* CoolWindowMain1 = nullptr;
  TmeFocusImage *UserBtn = nullptr, *JournalBtn = nullptr, *PhotoBtn = nullptr, *ShowBtn = nullptr,
                *UtilityBtn = nullptr, *HelpBtn = nullptr, *ExitBtn = nullptr;
  TCoolWindowPopup *UserDropDown = nullptr, *UtilityDropDown = nullptr, *HelpDropDown = nullptr;
  TCoolItem95 *AddUserMenu = nullptr, *ChangeUserMenu = nullptr, *DeleteUserMenu = nullptr, *PasswordMenu = nullptr,
              *BackgroundMenu = nullptr;
  TCoolItemSeparator2000* MenuSeparator = nullptr;
  TMDIWallpaper* MDIWallpaper1 = nullptr;
  TOpenPictureDialog* OpenPictureDialog1 = nullptr;
  TElDailyTipDialog* ElDailyTipDialog = nullptr;

  void FormCreate(TObject*);
  void FormShow(TObject*);
  void FormCloseQuery(TObject*, bool& can_close);
  void FormDestroy(TObject*);
  void FormResize(TObject*);

  void UserBtnClick(TObject*) { menus_.DropDown(*UserBtn); }
  void UserDropDownShow(TObject*) { LayoutUsersMenu(); }
  void UserDropDownHide(TObject*);
  void JournalBtnClick(TObject*) { AskForChildWindow(cwJournal); }
  void PhotoBtnClick(TObject*) { AskForChildWindow(cwPhotos); }
  void ShowBtnClick(TObject*) { AskForChildWindow(cwShows); }
  void UtilityBtnClick(TObject*) { menus_.DropDown(*UtilityBtn); }
  void HelpBtnClick(TObject*) { menus_.DropDown(*HelpBtn); }
  void ExitBtnClick(TObject*) { Close(); }

  void OpenUserClick(TObject* item);
  void AddUserMenuClick(TObject*);
  void ChangeUserMenuClick(TObject*);
  void DeleteUserMenuClick(TObject*);

  void PasswordMenuClick(TObject*);
  void ClassesMenuClick(TObject*);
  void HorsesMenuClick(TObject*);
  void ShowsMenuClick(TObject*);
  void JudgesMenuClick(TObject*);
  void PointsMenuClick(TObject*);
  void CostCategoriesMenuClick(TObject*);
  void BackgroundMenuClick(TObject*);
  void RepairMenuClick(TObject*);
  void UpgradeMenuClick(TObject*);
  void WizardMenuClick(TObject*);

  void TutorialMenuClick(TObject*);
  void TipsMenuClick(TObject*);
  void WebPageMenuClick(TObject*);
  void EmailMenuClick(TObject*);
  void HelpMenuClick(TObject*);
  void AboutMenuClick(TObject*);
  void FacebookMenuClick(TObject*);

 protected:
  void AlignControls(TControl* changed, TRect& rest) override;
  bool RealignsFor(const TControl& child) const override;
  bool DialogKey(int key, TShiftState shift) override;  // F1 is help

 private:
  void ShowReader();  // the title and the menus name the current row of Users
  void AskForChildWindow(TChildWindow window);
  void OpenChildWindows(TChildWindows windows);

  THoverMenus menus_;
  TChildWindows requested_;          // asked for while no user was open
  TChildWindows pending_;            // the same, once the users menu has closed
  bool started_ = false;             // WMStartUp has run
  bool default_background_ = false;  // the program's own picture is on screen
  std::string background_file_;      // the user's, while that is
};

extern TMainForm* MainForm;  // null before it is created and after its end
