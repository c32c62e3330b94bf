#include "formats/storedtexts.h"

#include "platform/texts/text.h"

namespace formats {

Result<void> checkLetters(const QString &text)
{
    QStringList lost;
    for (const char32_t letter : text.toUcs4()) {
        const QString character = QString::fromUcs4(&letter, 1);
        if (!platform::canStore(character))
            lost << character;
    }
    lost.removeDuplicates();
    return lost.isEmpty() ? Result<void>()
                          : failure("The data file has no letters for \"" + lost.join(u' ')
                                    + "\". Write the text without them.");
}

Result<void> checkLength(const QString &text, qsizetype longest, const QString &refusal)
{
    return platform::toAnsi(text).size() <= longest ? Result<void>() : failure(withByteCount(refusal, text));
}

QString withByteCount(const QString &refusal, const QString &text)
{
    return platform::fitsAnsi(text) ? refusal : refusal + " Letters of other scripts count as two or three.";
}

Result<void> checkFits(const QString &text, qsizetype longest, const QString &refusal)
{
    return platform::fitsAnsi(text) ? Result<void>() : checkLength(text, longest, refusal);
}

Result<void> checkComment(const QString &text)
{
    constexpr qsizetype longest = 255;
    const QString refusal = QString("The comment must not be more than %1 characters.").arg(longest);
    return checkLetters(text).and_then([&] { return checkFits(text, longest, refusal); });
}

} // namespace formats
