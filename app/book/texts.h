#pragma once

// The numbers of what the program says, in resources/strings: LoadStr(txDelete). A text with %s or %d goes through
// Format, with what is named here. Whoever adds one takes a number that no other file there has.
enum TTextNumber {
  // Riders and their passwords.
  txNameRequired = 65072,
  txNameExists = 65073,
  txNothingChanged = 65074,
  txPasswordMissing = 65075,
  txWrongPassword = 65076,
  txDeleteUser = 65077,  // the name
  txDeleteFailed = 65078,
  txNobodyOfThatName = 65139,  // the name

  // The main window.
  txRepairData = 65079,
  txSaveOrCancel = 65080,
  txBackgroundMissing = 65081,
  txOverwritePicture = 65082,
  txLowMemory = 65083,

  // Every window.
  txDelete = 65084,
  txSaveChanges = 65085,

  // The journal.
  txDateInJournal = 65086,
  txNoDictionary = 65087,
  txUnsaved = 65187,

  // The album, and pictures elsewhere.
  txNoPictures = 65088,
  txPictureOf = 65089,  // which one, how many
  txNoPictureToSave = 65090,
  txDeletePicture = 65091,
  txDeleteOldPicture = 65092,
  txNoPicture = 65116,

  // The shared lists.
  txNeedName = 65093,
  txDuplicateRecord = 65094,
  txPointsTooHigh = 65095,
  txBeingUsed = 65096,

  // Shows.
  txShowOnDate = 65097,
  txNeedClass = 65098,
  txPickClass = 65099,
  txPickCost = 65100,
  txFeesUnderClasses = 65101,
  txPickHorse = 65102,
  txPlaceAboveRiders = 65103,
  txDeleteShow = 65104,
  txDatesSwapped = 65105,
  txNothingToPrint = 65111,
  txNoAmount = 65117,      // an example
  txVisitUnsaved = 65189,  // the show
  txAddName = 65207,       // a class, horse, judge or kind of cost

  // Start and end.
  txSettingsDamaged = 65106,   // the file
  txSettingsNotSaved = 65107,  // why
  txBookNotOpened = 65108,     // why
  txBookReadOnly = 65113,      // the folder
  txTwoBooks = 65121,          // the folder, names in it

  // A damaged book.
  txBookDamaged = 65109,  // the table
  txRepairComplete = 65110,
  txTablesLost = 65114,    // their names
  txTableDamaged = 65115,  // its name
  txTablesCut = 65118,     // their names
  txNamesLost = 65119,
  txFilesKept = 65120,         // the folder, the files
  txNoBookThere = 65142,       // the folder
  txLinkLeadsNowhere = 65138,  // the file
  txBookAway = 65122,          // the folder

  // Other copies of the program, which have the same book open.
  txBookOpenElsewhere = 65129,
  txBookBusyWith = 65130,  // the names of their riders
  txBookBusy = 65131,
  txRowGone = 65132,  // what it was
  txUserGone = 65133,
  txNotWritten = 65134,  // the folder
  txRowChanged = 65136,
  txWrittenMeanwhile = 65202,
  txBothChanged = 65201,  // the class or the cost
  txVisitGoneButWritten = 65137,

  // The help, and pages elsewhere. The two addresses stand in links.txt, and are empty while there is no site.
  txNoSite = 65112,
  txSite = 65140,
  txSocialPage = 65141,
  txNoHelp = 65185,     // the file
  txNoBrowser = 65195,  // the page
};
