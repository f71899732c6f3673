#pragma once

class TForm;

// Gives a book that lies in the main window its own height, or `room` where that is less. Its picture then has so many
// fewer rows of paper; cover and corners stay as they are.
void FitBook(TForm& book, int room);
