#include "engine/link/vocabulary.h"

#include "records/procedures/endtexts.h"

namespace engine::link {
namespace {

constexpr quint32 black = 0x000000, white = 0xFFFFFF, grey = 0x808080, red = 0x0000FF, lime = 0x00FF00,
                  blue = 0xFF0000, yellow = 0x00FFFF, violet = 0xEE82EE;

constexpr StateLook stateLooks[] = {
    {u"Available", black, white},  {u"Selected", lime, white},  {u"Active ", blue, white},
    {u"Suspended", violet, white}, {u"Completed", lime, white}, {u"Problem", red, white},
    {u"Not/Avl", yellow, white},   {u"Reset", lime, white},     {u"Start", yellow, white},
    {u"PWR Fail", red, white},     {u"No Cntllr", white, red},  {u"ShutDown", violet, white},
    {u"Starting", yellow, white},  {u"Blocked", black, grey},   {u"Waiting", black, white},
    {u"EDA", lime, white},         {u"Rem Maint", blue, white}, {u"Bad n COM", white, red},
    {u"N/A", black, grey},         {u"No Access", black, grey}, {u"SMB Refresh", violet, white},
};

int indexOf(std::span<const QStringView> names, QStringView name)
{
    const auto entry = std::ranges::find(names, name);
    return entry != names.end() ? int(entry - names.begin()) : -1;
}

} // namespace

StateLook stateLook(records::ChannelState state)
{
    const auto index = std::size_t(state);
    return index < std::size(stateLooks) ? stateLooks[index] : StateLook{{}, black, white};
}

QString ChannelEndTypeText(unsigned code)
{
    const char *text = records::endText(code);
    return text ? text : "Unknown";
}

int StepTypeCode(QStringView name)
{
    return indexOf(stepTypeNames, name);
}

} // namespace engine::link
