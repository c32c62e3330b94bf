/*
 * Turns recorded pages into the bytes of a report and back. encodeReport joins the records that
 * recordOf makes, and decodeReport takes them apart through a Reader, whose soundness flag gathers
 * every mismatch until it is tested. The trip loses data: commands without a record vanish, and
 * lines and detail areas come back with default fields.
 */
#include "printing/store/reportfile.h"

#include "platform/bytes.h"

namespace printing {
namespace {

// The S ends the hex escape; a letter from A to F there would be read as part of it.
constexpr char signature[] = "\xFFStreamed Report File\xFF";
constexpr char componentSignature[] = "TPF0";
// A text's length is stored in a single byte.
constexpr qsizetype longestText = 255;

// The byte before a property's value: four bytes follow Int32, a length byte and the text follow
// ShortText.
enum ValueType : quint8 { Int32 = 4, ShortText = 6 };

// Null means that no component follows the code. Writer and reader both ask here, so a code added
// to this list is written at once, but decodeReport drops it until it has a branch there.
const char *classOf(CommandSet code)
{
    return code == commLine         ? "TMWLine"
           : code == commDetailArea ? "TMWDetail"
           : code == commFont       ? "TMWFont"
                                    : nullptr;
}

QByteArray shortText(const QByteArray &text)
{
    return char(std::min(text.size(), longestText)) + text.left(longestText);
}

// "Font.Size" takes 15 bytes: 1 for the length, 9 for the name, 1 for the type and 4 for the
// value.
QByteArray property(const char *name, qint32 value)
{
    return shortText(name) + char(Int32) + platform::bytesOf(value).toByteArray();
}

QByteArray propertiesOf(const TFont &font)
{
    return shortText("Font.Name") + char(ShortText) + shortText(font.Name.toUtf8())
           + property("Font.Size", font.Size) + property("Font.Style", font.Style)
           + property("Font.Color", font.Color);
}

// A command that has no class yields no bytes at all. A commLine takes 16: code 1, signature 4,
// class name 8, empty name 1 and two end marks.
QByteArray recordOf(const TMWPrintCommand &command)
{
    const QByteArray code(1, char(command.Command));
    if (command.Command == commNewLine || command.Command == commWritePage)
        return code;
    const char *className = classOf(command.Command);
    if (!className)
        return {};
    const auto *font = std::get_if<TFont>(&command.fields);
    return code + componentSignature + shortText(className) + shortText("")
           + (font ? propertiesOf(*font) : "")
           + QByteArray(2, 0); // the ends of the properties and of the children
}

// Once past the end it hands out nothing and is no longer sound.
class Reader
{
public:
    explicit Reader(QByteArrayView bytes) : m_rest(bytes) {}

    bool atEnd() const { return m_rest.isEmpty(); }
    bool isSound() const { return m_isSound; }
    // A failure sticks, since a later true cannot set the flag again.
    void require(bool condition) { m_isSound &= condition; }

    QByteArray take(qsizetype count)
    {
        require(count <= m_rest.size());
        if (!m_isSound)
            return {};
        // The exchange moves m_rest on while the old view still supplies the bytes: take(4) of 10
        // returns the first 4 and leaves 6.
        return std::exchange(m_rest, m_rest.sliced(count)).first(count).toByteArray();
    }
    quint8 byte() { return platform::valueAt<quint8>(take(1)); }
    QByteArray text() { return take(byte()); }

private:
    QByteArrayView m_rest;
    bool m_isSound = true;
};

// A font is all that any component carries.
TFont readComponent(Reader &reader, const char *className)
{
    reader.require(reader.take(qstrlen(componentSignature)) == componentSignature);
    reader.require(reader.text() == className);
    reader.text(); // the component's name
    TFont font;
    // An empty name ends the properties. An unsound reader also returns empty text, so cut-off
    // input cannot keep this loop running.
    for (QByteArray name = reader.text(); !name.isEmpty(); name = reader.text()) {
        const bool isText = name == "Font.Name";
        // Unknown integer properties are read and ignored; an unknown property of another type
        // makes the report unsound.
        reader.require(reader.byte() == (isText ? ShortText : Int32));
        if (isText) {
            font.Name = QString::fromUtf8(reader.text());
            continue;
        }
        const auto value = platform::valueAt<qint32>(reader.take(sizeof(qint32)));
        if (name == "Font.Size")
            font.Size = quint16(value);
        else if (name == "Font.Style")
            font.Style = TFontStyles(value);
        else if (name == "Font.Color")
            font.Color = value;
    }
    // The end of the children; a component that has some is refused.
    reader.require(reader.byte() == 0);
    return font;
}

} // namespace

QByteArray encodeReport(const std::deque<TMWPageList> &pages)
{
    QByteArray bytes = signature;
    for (const TMWPageList &page : pages) {
        // Breaks stand between pages only: three pages give two, and decodeReport, starting with
        // one page, arrives at three again.
        if (&page != &pages.front())
            bytes += char(commNewPage);
        for (const TMWPrintCommand &command : page.Items)
            bytes += recordOf(command);
    }
    return bytes;
}

bool isReport(QByteArrayView bytes)
{
    return bytes.startsWith(signature);
}

Result<std::deque<TMWPageList>> decodeReport(QByteArrayView bytes)
{
    Reader reader(bytes);
    reader.require(reader.take(qstrlen(signature)) == signature);
    std::deque<TMWPageList> pages(1);
    TFont font;
    while (reader.isSound() && !reader.atEnd()) {
        const auto code = CommandSet(reader.byte());
        // The component must be consumed before the code is acted on, or its bytes would be taken
        // for codes.
        const TFont carried = classOf(code) ? readComponent(reader, classOf(code)) : TFont();
        auto &items = pages.back().Items;
        if (code == commNewPage)
            pages.push_back({{font}});
        else if (code == commNewLine || code == commWritePage)
            items.push_back({code});
        else if (code == commLine)
            items.push_back({code, TMWLine()});
        else if (code == commDetailArea)
            items.push_back({code, TMWDetail()});
        else if (code == commFont)
            items.push_back({code, font = carried});
    }
    // Whatever was gathered before the damage is discarded with it.
    if (!reader.isSound())
        return failure("The report file is cut off or damaged.");
    return pages;
}

} // namespace printing
