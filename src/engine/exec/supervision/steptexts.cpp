#include "engine/exec/supervision/steptexts.h"

#include "engine/link/readings/conversions.h"
#include "engine/link/vocabulary.h"
#include "platform/texts/text.h"

namespace engine::exec {

int stepModeOf(const records::Text8<8> &name)
{
    const auto found = std::ranges::find(link::limitModeNames, platform::fieldText(name));
    return found == link::limitModeNames.end() ? 0 : int(found - link::limitModeNames.begin());
}

double numberInField(QStringView value, int index)
{
    const QList<QStringView> fields = value.split(u'/');
    return link::StrToFloatDot(fields.value(fields.size() == 1 && index == 1 ? 0 : index).trimmed());
}

} // namespace engine::exec
