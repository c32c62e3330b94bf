#pragma once

#include <QString>

#include <string_view>

// Numbers from the keyboards and spreadsheets of other regions.
namespace platform {

// Some keyboards write "۵" or "٥" for "5".
QString withLatinDigits(QString text);

// What people here may put between thousands. Beside a decimal comma that is a point, also where the locale
// itself has a blank.
QString thousandsSeparator();

// "1,000", but not "0,500" or "1,5".
bool mayBeThousands(std::string_view number, char separator = ',');

// What a comma does in a file, its other numbers tell: in "0,5" it begins the decimals, and beside "0.5" it
// doesn't. If they don't tell either, it is read as people here do.
class CommasOfFile
{
public:
    void note(std::string_view number);
    bool mayPartThousands() const;

private:
    bool m_beginDecimals = false, m_hasPoints = false;
};

} // namespace platform
