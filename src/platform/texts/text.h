#pragma once

#include <QByteArray>
#include <QStringList>

#include <cstddef>
#include <span>

namespace platform {

// 8-bit texts are Windows-1252 on every machine, or UTF-8 where that lacks a letter: each line, and each text
// between zeros, by itself.
QString fromAnsi(QByteArrayView bytes);
QByteArray toAnsi(QStringView text);
QByteArray toAnsi(QStringView text, qsizetype longest); // at most so many bytes, cut behind a whole letter
bool fitsAnsi(QStringView text);                        // whether Windows-1252 has all its letters
bool canStore(QStringView text);                        // whether toAnsi() keeps all its letters

// Text files are 8-bit texts unless they start with a byte order mark.
enum class TextEncoding { Ansi, Utf8, Utf16, Utf16BigEndian };
TextEncoding encodingOf(QByteArrayView content);
QStringList decodeLines(QByteArrayView content); // CR LF, LF and CR end a line
QByteArray encodeLines(const QStringList &lines, TextEncoding encoding = TextEncoding::Ansi); // with CR LF

// Without everything up to U+0020 at both ends (QString::trimmed keeps zeros and drops U+00A0).
QString trim(QStringView text);

// The whole of a fixed field, padding included: 8-bit fields are chars, UTF-16 fields are bytes.
QString fieldText(std::span<const char> field);
QString fieldText(std::span<const std::byte> field);

template<typename Field>
QString trimmedText(const Field &field)
{
    return trim(fieldText(field));
}

// Cuts the text to the field or fills the field up with `padding`.
void setField(std::span<char> field, QStringView text, char padding = ' ');
void setField(std::span<std::byte> field, QStringView text, char16_t padding = u' ');

// Of a UTF-16 field whose records keep only the low byte of each character: an 8-bit text, a byte in each.
QString narrowFieldText(std::span<const std::byte> field);
void setNarrowField(std::span<std::byte> field, QStringView text);

} // namespace platform
