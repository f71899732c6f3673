/*
 * Fits the height of a book's window to the room there is by cutting rows out of its picture. The
 * first call attaches a TBookCover that keeps the whole picture and the full height, and later
 * calls find it among the book's components. Each height is cut from that whole picture, so rows
 * come back when the room grows.
 */
#include "app/book_cover.h"

#include <algorithm>

#include "controls/graphic/forms/image_form.h"

namespace {

// The picture of a book at its own height.
class TBookCover : public TComponent {
 public:
  TBookCover(TForm& book, TfcImageForm& image)
      : TComponent(&book), image_(image), whole_(*image.GetPicture().Bitmap()), height_(book.Height()) {}

  static TBookCover* Of(TForm& book) {
    TfcImageForm* image = nullptr;
    for (TComponent* component : book.Components()) {
      if (auto* cover = dynamic_cast<TBookCover*>(component)) return cover;
      if (auto* found = dynamic_cast<TfcImageForm*>(component)) image = found;
    }
    // Without an image form or a bitmap there is nothing to cut, and FitBook leaves the book as it
    // is.
    return image && image->GetPicture().Bitmap() ? new TBookCover(book, *image) : nullptr;
  }

  void Fit(TForm& book, int room) {
    const int before = book.Height();
    book.SetHeight(std::min(height_, room));
    if (book.Height() == before) return;
    image_.GetPicture().Assign(Without(height_ - book.Height()));
    image_.BuildRegion();
  }

 private:
  // Nothing but paper and plain leather lies in these rows: first those below the album's ribbon go, then those above.
  TBitmap Without(int rows) const {
    constexpr int above = 82, below = 300, end = 362;
    // For 100 rows, lower is 62 and upper 38: rows 82 to 119 and 300 to 361 are skipped. For 40,
    // only 322 to 361 go.
    const int lower = std::min(rows, end - below), upper = rows - lower;
    TBitmap picture = whole_.Part({0, 0, whole_.Width(), whole_.Height() - rows});
    for (int row = 0, from = 0; row < picture.Height(); ++row, ++from) {
      if (from == above) from += upper;
      if (from == end - lower) from += lower;
      std::ranges::copy(whole_.ScanLine(from), picture.ScanLine(row).begin());
    }
    return picture;
  }

  TfcImageForm& image_;
  const TBitmap whole_;
  const int height_;
};

}  // namespace

void FitBook(TForm& book, int room) {
  if (TBookCover* cover = TBookCover::Of(book)) cover->Fit(book, room);
}
