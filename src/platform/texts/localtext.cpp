#include "platform/texts/localtext.h"

#include "platform/texts/text.h"

namespace platform {

QByteArray markedIfUtf8(const QByteArray &content)
{
    const bool isUnmarkedUtf8 = encodingOf(content) == TextEncoding::Ansi && content.isValidUtf8();
    return isUnmarkedUtf8 ? "\xEF\xBB\xBF" + content : content;
}

} // namespace platform
