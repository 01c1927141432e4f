#pragma once

class QLineEdit;
class QString;

// An edit that shows a rounded number, and gives the exact one back while its text is untouched.
namespace DuVazuVa {

void SetNumberText(QLineEdit* edit, double value, int decimals);
void SetNumberText(QLineEdit* edit, double value, const QString& text);
/// Empties the edit, and forgets the exact number.
void ClearNumberText(QLineEdit* edit);
/// `ok` is false for what is no finite number.
double ReadNumericEdit(const QLineEdit* edit, bool* ok = nullptr);

} // namespace DuVazuVa
