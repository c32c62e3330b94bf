/*
 * Normalises a formula typed by a user: it drops blanks, the comment and an END_IF wrapper, puts
 * the rest in capitals and writes abbreviations out in full. ParseFirst does the steps on the
 * whole text and then hands it to Expansion, which walks it once from left to right, trying each
 * kind of abbreviation at the current position. Every step moves on by at least one character, so
 * the walk ends. A text for the external library leaves before the wrapper or any abbreviation is
 * touched.
 */
#include "formats/expression/firstpass.h"

#include "formats/expression/items.h"
#include "platform/texts/text.h"

namespace formats {
namespace {

QStringView withoutEndIf(QStringView text)
{
    constexpr QStringView opening = u"END_IF(";
    const qsizetype start = text.indexOf(opening);
    if (start < 0)
        return text;
    QStringView rest = text.sliced(start + opening.size());
    // At most one of each goes, in this order: "END_IF(IF(1,2,3));" leaves "IF(1,2,3)" with its
    // own bracket.
    for (const QChar ending : {u';', u')'})
        rest.chop(rest.endsWith(ending));
    return rest;
}

// Copies a text from left to right and writes out what is abbreviated in it.
class Expansion
{
public:
    // Only a view is kept, so the text must outlive the object.
    explicit Expansion(QStringView text) : m_text(text) {}

    Result<QString> run(bool beginsWithTarget)
    {
        // The first letter of a step formula is the target when it stands alone: "C=C*2" becomes
        // "C=CAPACITY*2".
        if (beginsWithTarget && !m_text.isEmpty() && standsAlone())
            copy(1);
        while (!rest().isEmpty()) {
            if (const std::optional<AuxName> name = auxNameAt(rest())) {
                if (!padAuxNumbers(name->length))
                    return failure(QString("An auxiliary input in \"%1\" lacks its number.").arg(m_text));
            } else if (!copyCanSignal() && !addDefaultDevice() && !expandLetter()) {
                copy(1);
            }
        }
        return m_result;
    }

private:
    static QStringView longNameOf(QChar letter)
    {
        // The position of a letter here is the index into the names below, so both must keep the
        // same order.
        constexpr QStringView letters = u"VICE";
        constexpr QStringView names[] = {u"VOLT", u"CURRENT", u"CAPACITY", u"ENERGY"};
        const qsizetype index = letters.indexOf(letter);
        return index < 0 ? QStringView() : names[index];
    }

    QStringView rest() const { return m_text.sliced(m_at); }
    QChar next() const { return m_at + 1 < m_text.size() ? m_text[m_at + 1] : QChar(u' '); }

    bool standsAlone() const
    {
        return (m_at == 0 || !isNameCharacter(m_text[m_at - 1])) && !isNameCharacter(next());
    }

    void copy(qsizetype count)
    {
        m_result += rest().first(count);
        m_at += count;
    }

    bool expandLetter()
    {
        const QStringView name = longNameOf(m_text[m_at]);
        // The neighbours protect letters inside names and numbers: "4*E" becomes "4*ENERGY", but
        // "1E5" stays. A letter ahead of "=" stays too.
        if (name.isEmpty() || !standsAlone() || next() == u'=')
            return false;
        m_result += name;
        ++m_at;
        return true;
    }

    // A signal's name is its owner's choice, and may well hold one of ours.
    bool copyCanSignal()
    {
        const QStringView text = rest();
        if (!text.startsWith(u"CAN_"))
            return false;
        copy(std::ranges::find_if_not(text, isNameCharacter) - text.begin());
        return true;
    }

    bool addDefaultDevice()
    {
        constexpr QStringView hex = u"0X";
        constexpr qsizetype addressLength = 4; // "0X0D"
        for (const QStringView name : {u"SMB", u"SMBF", u"SMB_OK_"}) {
            if (!rest().startsWith(name) || !rest().sliced(name.size()).startsWith(hex))
                continue;
            copy(name.size());
            // "SMB0X0D" gives only a register, so the default device goes in front of it;
            // "SMB0X160X0D" has both and stays. The device must print as two digits, because
            // takeRegister reads exactly two.
            if (!rest().mid(addressLength).startsWith(hex))
                m_result.append(hex).append(QString::number(smartBatteryDevice, 16));
            return true;
        }
        return false;
    }

    bool padAuxNumbers(qsizetype nameLength)
    {
        // This looks at what has been written so far, so it must come before the copy.
        // "MAXAUXT1:12" becomes "MAXAUXT001:012", while in "MAX(AUXT1,2)" the bracket shows that
        // MAX is the function.
        const bool isRange = m_result.endsWith(u"MAX") || m_result.endsWith(u"MIN");
        copy(nameLength);
        if (!padNumber())
            return false;
        if (!isRange || !rest().startsWith(u':'))
            return true;
        copy(1);
        return padNumber();
    }

    bool padNumber()
    {
        const QStringView text = rest();
        const QStringView digits(text.begin(),
                                 std::ranges::find_if(text, [](QChar c) { return c < u'0' || c > u'9'; }));
        bool isNumber = false;
        // Zeros written by the user don't matter: "1" and "0001" both give "001". Without digits
        // the conversion fails, and the caller then discards the whole result.
        m_result += QString::number(digits.toInt(&isNumber)).rightJustified(3, u'0');
        m_at += digits.size();
        return isNumber;
    }

    QStringView m_text;
    qsizetype m_at = 0;
    QString m_result;
};

} // namespace

QString withoutComment(const QString &text)
{
    // Without a comment indexOf gives -1, for which left returns the entire text.
    return text.left(text.indexOf(u"//"));
}

Result<QString> ParseFirst(const QString &text, TextKind kind)
{
    // Blanks go first, so "/ /" begins a comment as well. The capitals must be in place before
    // END_IF and the names are looked for.
    const QString bare = platform::trim(withoutComment(QString(text).remove(u' '))).toUpper();
    if (bare.startsWith(externalWord))
        return bare;
    return Expansion(kind == TextKind::EndCondition ? withoutEndIf(bare) : QStringView(bare))
        .run(kind == TextKind::StepFormula);
}

} // namespace formats
