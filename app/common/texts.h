#pragma once

// The program's questions and notices, by their number in resources/strings/messages.txt, and its addresses.
enum TTextNumber {
  txNameRequired = 65072,
  txNameExists,
  txNothingChanged,
  txPasswordMissing,
  txWrongPassword,
  txDeleteUser,  // %s: the name
  txDeleteFailed,

  txRepairData = 65079,
  txSaveOrCancel,
  txBackgroundMissing,
  txOverwritePicture,
  txLowMemory,

  txDelete = 65084,
  txSaveChanges,

  txDateInJournal = 65086,
  txNoDictionary,

  txNoPictures = 65088,
  txPictureOf,  // %d of %d
  txNoPictureToSave,
  txDeletePicture,
  txDeleteOldPicture,

  txNeedName = 65093,
  txDuplicateRecord,
  txPointsTooHigh,
  txBeingUsed,

  txShowOnDate = 65097,
  txNeedClass,
  txPickClass,
  txPickCost,
  txFeesUnderClasses,
  txPickHorse,
  txPlaceAboveRiders,
  txDeleteShow,

  txDatesSwapped = 65105,

  txSettingsDamaged = 65106,  // %s: the file
  txSettingsNotSaved,         // %s: why
  txBookNotOpened,            // %s: why
  txBookDamaged,              // %s: the table
  txRepairComplete,

  txNoSite = 65112,

  txBookReadOnly = 65113,  // %s: the folder
  txTableDamaged = 65115,  // %s: the table
  txNoPicture,
  txNoAmount,          // %s: an example
  txTwoBooks = 65121,  // %s: the folder, %s: names in it

  txUserGone = 65133,  // deleted in another copy of the program

  txNobodyOfThatName = 65139,  // %s: the name
  txSite = 65140,              // addresses, see links.txt
  txSocialPage,

  txNoHelp = 65185,  // %s: the file
  txPhotoMissing,    // %s: the file
  txEntryUnsaved,
  txVisitUnsaved = 65189,

  txNoBrowser = 65195,  // %s: the page
};
