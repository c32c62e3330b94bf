/*
 * Writes and measures texts with raised, lowered and Symbol characters. runsOf() splits a text
 * into runs of one level each, and both public functions go through these, so that the measured
 * width matches what is written at right angles.
 */
#include "datamgmt/reports/paper/markup.h"

#include "printing/printobject.h"

namespace datamgmt {
namespace {

constexpr double shift = 0.4; // of a line

struct Run {
    QString text;
    int level; // 1 raised, -1 lowered
};

// The letters of the font "Symbol" as any font has them.
QChar symbol(QChar letter)
{
    static const QString letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    static const QString symbols = "ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖαβχδεφγηιϕκλμνοπθρστυϖωξψζ";
    // The two strings match by position and must stay equally long. Characters that are no Latin
    // letters stay as they are.
    const qsizetype place = letters.indexOf(letter);
    return place < 0 ? letter : symbols[place];
}

std::vector<Run> runsOf(const QString &text)
{
    std::vector<Run> runs;
    const auto add = [&](QChar character, int level) {
        if (runs.empty() || runs.back().level != level)
            runs.push_back({{}, level});
        runs.back().text += character;
    };
    bool isLow = false, isHigh = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QStringView rest = QStringView(text).sliced(i);
        // Levels don't nest: "^{" within a lowered part is plain text, and the first "}" ends that
        // part. "C_{20}" gives "C" at level 0 and "20" at -1.
        if (rest.startsWith(u"_{") && !isHigh) {
            isLow = true;
            ++i;
        } else if (rest.startsWith(u"^{") && !isLow) {
            isHigh = true;
            ++i;
        } else if (rest.startsWith(u'}') && (isLow || isHigh)) {
            (isLow ? isLow : isHigh) = false;
        } else if (rest.startsWith(u'\\') && rest.size() > 1) {
            // Takes the next character along, so "\}" prints a brace without ending the level. A
            // backslash at the very end is printed itself.
            add(symbol(text[++i]), isHigh - isLow);
        } else {
            add(text[i], isHigh - isLow);
        }
    }
    return runs;
}

} // namespace

void WriteMarkup(printing::TMWPrintObject &Prn, double x, double y, const QString &text)
{
    // Brings negative angles into range: -90 becomes 270, which is index 3 below.
    const int angle = (Prn.GetFontAngle() % 360 + 360) % 360;
    if (angle % 90 != 0)
        return Prn.WriteLine(x, y, text);
    // Along the writing, and towards the top of the text.
    const QPointF along =
        std::array{QPointF(1, 0), QPointF(0, -1), QPointF(-1, 0), QPointF(0, 1)}[angle / 90];
    const QPointF up(along.y(), -along.x());
    QPointF place(x, y);
    for (const Run &run : runsOf(text)) {
        const QPointF at = place + up * (run.level * shift * Prn.GetLineHeight());
        Prn.WriteLine(at.x(), at.y(), run.text);
        place += along * Prn.GetWidthOfText(run.text);
    }
}

double markupWidth(const printing::TMWPrintObject &Prn, const QString &text)
{
    double width = 0;
    for (const Run &run : runsOf(text))
        width += Prn.GetWidthOfText(run.text);
    return width;
}

} // namespace datamgmt
