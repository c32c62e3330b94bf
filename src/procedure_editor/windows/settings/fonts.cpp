#include "procedure_editor/windows/settings/fonts.h"

#include "widgets/fields/controls.h"

namespace editor {

QFont screenFont(const FontSetting &font)
{
    QFont made(font.Name, font.Size, font.Style.bold ? QFont::Bold : QFont::Normal, font.Style.italic);
    made.setUnderline(font.Style.underline);
    made.setStrikeOut(font.Style.strikeOut);
    return made;
}

QColor colorOf(const FontSetting &font)
{
    return font.Color < 0 ? Qt::black
                          : widgets::storedColor(quint32(font.Color)); // the ground is always white
}

printing::TFont printerFont(const FontSetting &font)
{
    using namespace printing;
    const auto [bold, italic, underline, strikeOut] = font.Style;
    return {
        font.Name, font.Size,
        TFontStyles(bold * fsBold | italic * fsItalic | underline * fsUnderline | strikeOut * fsStrikeOut),
        toColor(colorOf(font))};
}

const FontSetting &cellFont(int loopLevel, bool hasError)
{
    const TGridSettings &settings = gridSettings();
    const std::array byLevel = {&settings.CellFont, &settings.Do1Font, &settings.Do2Font, &settings.Do3Font,
                                &settings.Do4Font};
    return hasError ? settings.ErrorFont : *byLevel.at(size_t(loopLevel));
}

} // namespace editor
