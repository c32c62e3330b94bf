#include "calibration/core/auxiliary/auxinputs.h"
#include "metrology/auxiliary/inputs.h"
#include "testing/support.h"

using namespace calibration;

namespace {

TEST(AuxiliaryValues, AreZeroWhereAThermistorHasNone)
{
    records::AiBoardParam board{};
    records::AiPanelParam &panel = board.Panel[1];
    panel.Kind = quint16(AuxKind::Thermistor);
    panel.Constants[metrology::ParallelR] = 20000;
    panel.Constants[metrology::Beta] = 3950;
    panel.Constants[metrology::T0] = 298.15f;
    panel.Constants[metrology::R0] = 10000;
    panel.Input[0].Cal = panel.Input[1].Cal = {.slope = 1};
    RawInputs raw{};
    EXPECT_EQ(auxValues(board, 1, raw).value()[0], 0);
    panel.SubType = 1;
    raw[16] = 20000;
    raw[17] = 6667; // 10 kiloohms beside 20
    EXPECT_EQ(auxValues(board, 1, raw).value()[0], 0);
    EXPECT_NEAR(auxValues(board, 1, raw).value()[1], 25, 0.01);
    EXPECT_FALSE(auxValues(board, 0, raw));
}

} // namespace
