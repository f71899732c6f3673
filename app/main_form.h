#pragma once

#include <array>
#include <string>

#include "app/common/main_window.h"
#include "platform/ui/form.h"
#include "platform/ui/timer.h"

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
// Its commands about users and passwords are in user_commands.cpp, those about the background in background.cpp, and
// what leads out of the program is in links.cpp.
class TMainForm : public TForm, public TMainWindow {
  CLASS_OF(TMainForm, TForm)
 public:
  explicit TMainForm(TComponent* owner);
  ~TMainForm() override;

  // Shows the tip and the wizard once the window shows and the splash has gone, and opens the book of an only user.
  void WMStartUp();

  // --- Who is at work ------------------------------------------------------------------------------------------
  std::string CurrentUser;                 // whose book is open; empty: nobody's
  TCoolItem95* CurrentUserItem = nullptr;  // that user's entry; before a book is open, the last one
  bool UsePasswords = false;               // new users are asked for a password
  bool ShowTips = true, WizardRan = false;
  std::string Reader() const override { return CurrentUser; }
  void ReaderGone() override;

  // --- Users menu ----------------------------------------------------------------------------------------------
  void ListUser() override { AddUserItem(); }
  TCoolItem95* AddUserItem();                    // for the current row of Users
  void RemoveUserItem(const std::string& name);  // hides it
  void LayoutUsersMenu();                        // in columns that end where the screen does, of 30 entries at most
  // Removes the password of the user whom the settings name in a line "Forgotten=Anna" under [Passwords], and the line.
  void TakeOffForgottenPassword();
  void PromptForUser();  // leads to choosing a user, or to adding the first one

  // --- Windows inside ------------------------------------------------------------------------------------------
  // Asks whether to save what is being written in the windows inside. False: the user goes on writing.
  bool SettleChildWindows();
  void CloseChildWindows(bool reopen) override;
  void ReopenChildWindows() override;
  TForm& ChildOwner() override { return *this; }
  void PlaceChildWindow(TForm& window) override;
  void ChildWindowClosed() override { LoadBackground(false); }
  void OpenPendingWindows();  // those that were asked for before there was a user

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
  void FormMouseMove(TObject*, TShiftState, int x, int y);

  void UserBtnClick(TObject*);
  void UserBtnMouseEnter(TObject*);
  void UserBtnMouseLeave(TObject*);
  void UserDropDownHide(TObject*);
  void JournalBtnClick(TObject*);
  void JournalBtnMouseEnter(TObject*);
  void PhotoBtnClick(TObject*);
  void ShowBtnClick(TObject*);
  void UtilityBtnClick(TObject*);
  void UtilityBtnMouseEnter(TObject*);
  void UtilityBtnMouseLeave(TObject*);
  void HelpBtnClick(TObject*);
  void HelpBtnMouseEnter(TObject*);
  void HelpBtnMouseLeave(TObject*);
  void DropDownHide(TObject*);
  void ExitBtnClick(TObject*);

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
  enum TChildWindow { cwJournal, cwPhotos, cwShows };
  using TChildWindows = TSet<TChildWindow>;

  void AskForChildWindow(TChildWindow window);
  void OpenChildWindows(TChildWindows windows);
  std::array<std::pair<TCoolWindowPopup*, TmeFocusImage*>, 3> Menus() const;  // with their buttons
  void DropDown(TCoolWindowPopup& menu, TmeFocusImage& button);
  void MouseOver(TCoolWindowPopup& menu, TmeFocusImage& button);
  void CloseLeftMenus();
  void ReturnToBook();  // the focus, when a button of the tool bar has done its work

  TTimer& left_{*new TTimer(this)};  // the mouse has just left a button that has a menu
  TChildWindows requested_;          // asked for while no user was open
  TChildWindows pending_;            // the same, once the users menu has closed
  TChildWindows closed_;             // to be opened again
  bool started_ = false;             // WMStartUp has run
  bool default_background_ = false;  // the program's own picture is on screen
  std::string background_file_;      // the user's, while that is
};

extern TMainForm* MainForm;  // null before it is created and after its end
