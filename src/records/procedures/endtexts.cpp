#include "records/procedures/endtexts.h"

#include <algorithm>

namespace records {
namespace {

struct EndText {
    unsigned code;
    const char *text;
};

constexpr EndText endTexts[] = {
    {0, "Start of Step"},
    {1, "Step Time"},
    {4, "Current increment"},
    {5, "Voltage increment"},
    {8, " Amp Hour"},
    {9, "Watt Hour"},
    {17, "Pause Step"},
    {18, "Auxiliary Input"},
    {33, "Pulse low"},
    {34, "Pulse high"},
    {37, "Digital Input"},
    {128, "None"},
    {129, "Step time"},
    {130, "Test time"},
    {131, "Cycle Number"},
    {132, "Current"},
    {133, "Voltage"},
    {134, "Power"},
    {135, "Resistance"},
    {136, "Amp Hour"},
    {137, "Watt Hour"},
    {138, "Half Cycle Ahr"},
    {139, "Half Cycle Whr"},
    {140, "Previous Ahr"},
    {141, "Previous Whr"},
    {142, "First Half Cycle Ahr"},
    {143, "First Half Cycle Whr"},
    {144, "Last Half Cycle Ahr"},
    {145, "Last Half Cycle Whr"},
    {146, "External"},
    {147, "Loop Count"},
    {150, "Voltage/Hour"},
    {151, "Ahr Previous"},
    {152, "Half Cycle AHr"},
    {153, "Half Cycle Time"},
    {154, "Delta I"},
    {155, "Delta V"},
    {157, "Aux Volt"},
    {158, "Thermcpl"},
    {159, "Thermstr"},
    {160, "Pressure"},
    {161, "Max-Deviation"},
    {162, "Mean-Deviation"},
    {163, "Terminated by SMB or CAN end condition"},
    {164, "Terminated by Function end condition"},
    {165, "Digital Input"},
    {189, "Safety Capacity"},
    {190, "Safety Voltage <pk"},
    {191, "Safety overcharge"},
    {192, "S (operator suspended or Pause step)"},
    {193, "O (normal end)"},
    {194, "P (timeout fault)"},
    {195, "P (timeout fault)"},
    {196, "P (overcharge safety)"},
    {197, "P (voltage safety <pk)"},
    {198, "P (slave error)"},
    {199, "Operator forced step"},
    {251, "P (Firmware Brick Power safety)"},
    {252, "P (Slave Current control error)"},
    {253, "P (Software safety suspend)"},
    {254, "P (lost current control)"},
    {255, "P (Buffer full)"},
};

} // namespace

const char *endText(unsigned code)
{
    const auto *entry = std::ranges::find(endTexts, code, &EndText::code);
    return entry != std::end(endTexts) ? entry->text : nullptr;
}

} // namespace records
