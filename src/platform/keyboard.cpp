#include "platform/keyboard.h"

#include <QStringView>

namespace platform {

QChar usLetterAt(quint32 place, bool isShifted)
{
    struct Row {
        quint32 first; // Linux numbers the keys along their rows, and X11 and Wayland add 8
        QStringView plain, shifted;
    };
    static constexpr Row rows[] = {
        {10, u"1234567890-=", u"!@#$%^&*()_+"},
        {24, u"qwertyuiop[]", u"QWERTYUIOP{}"},
        {38, u"asdfghjkl;'`", u"ASDFGHJKL:\"~"},
        {51, u"\\zxcvbnm,./", u"|ZXCVBNM<>?"},
        {65, u" ", u" "},
    };
    for (const Row &row : rows) {
        if (place >= row.first && place < row.first + quint32(row.plain.size()))
            return (isShifted ? row.shifted : row.plain)[place - row.first];
    }
    return {};
}

} // namespace platform
