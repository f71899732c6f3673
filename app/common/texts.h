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
  txTablesLost,            // %s: their names and the folder
  txTableDamaged,          // %s: the table
  txNoPicture,             // %s: why
  txNoAmount,              // %s: an example

  txUserGone = 65133,  // deleted in another copy of the program

  txSite = 65140,  // addresses, see links.txt
  txSocialPage,

  txNoHelp = 65185,  // %s: the file
  txPictureNameTooLong,
  txEntryUnsaved,
};
