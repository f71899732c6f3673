#pragma once

class TBitmap;
class TCustomForm;

// An icon of the form's own in place of the application's. The form must have its window: call it from CreateWnd.
void SetWindowIcon(TCustomForm& form, const TBitmap& icon);
