/*
 * Shows one auxiliary panel as a table, a row for each input, with its calibration settings beside
 * what it reads now. The columns are built once, and their cell functions keep a pointer to the
 * model and look up its state whenever a cell is drawn. So showPanel and showReadings only replace
 * that state and refresh the rows. Either can be called alone: new settings keep the last
 * readings, and new readings keep the settings.
 */
#include "calibration/windows/auxiliary/auxgrid.h"

#include "platform/texts/numbers.h"

namespace calibration {

using platform::formatMask;
using records::AiParam;

// columnsOf gets "this" before the members exist, so it may store the pointer in its lambdas but
// must not read through it.
AuxGridModel::AuxGridModel(QStringView offsetMask) : TableModel(columnsOf(this, offsetMask)) {}

// offsetMask is a view that the Offset column keeps, so its text must outlive the model, as a
// literal does.
std::vector<widgets::Column> AuxGridModel::columnsOf(const AuxGridModel *model, QStringView offsetMask)
{
    const auto column = [model](const QString &title, const QString &widest,
                                const std::function<QString(const AiParam &)> &text) {
        return widgets::Column{.title = title,
                               .cell = [model, text](int row) { return text(model->m_panel.Input[row]); },
                               .alignment = Qt::AlignRight,
                               .widest = widest};
    };
    // Without readings the cell stays blank, so that a silent board can't be mistaken for a
    // reading of 0.
    const auto reading = [model](int row) {
        return model->m_raw ? QString::number((*model->m_raw)[std::size_t(row)]) : QString();
    };
    const auto adjusted = [model](int row) {
        const bool isThermistor = model->m_panel.Kind == PanelKind::Thermistor;
        return model->m_values ? platform::shownNumber(isThermistor ? u"0.00" : u"0.###",
                                                       (*model->m_values)[std::size_t(row)])
                               : QString();
    };
    return {{.title = "Pos", .cell = [](int row) { return QString::number(row + 1); }},
            column("Slope", "-0.00000E-00",
                   [](const AiParam &each) { return platform::shownNumber(u"0.00000E-0", each.Cal.slope); }),
            column("Offset", "-000.000",
                   [offsetMask](const AiParam &each) {
                       return platform::shownNumber(offsetMask, each.Cal.offset);
                   }),
            {.title = "Raw", .cell = reading, .alignment = Qt::AlignRight, .widest = "65535"},
            {.title = "Adjusted", .cell = adjusted, .alignment = Qt::AlignRight, .widest = "-0000.000"},
            column("Low", "-000.0",
                   [](const AiParam &each) { return platform::shownNumber(u"0.0###", each.RGE.low); }),
            column("High", "-000.0",
                   [](const AiParam &each) { return platform::shownNumber(u"0.0###", each.RGE.high); }),
            column("Unit", "Ohm", unitOf),
            // As the tester program and a channel's temperature safety count them.
            {.title = "A Pos",
             .cell = [model](int row) { return QString::number(model->m_firstInput + row + 1); },
             .alignment = Qt::AlignRight,
             .widest = "0000"}};
}

void AuxGridModel::showPanel(const records::AiPanelParam &panel, AuxPanel place)
{
    m_panel = panel;
    // Places count from 0 here and "A Pos" from 1. With 16 inputs to a panel, board 0 and panel 1
    // give 16, and the first row shows 17.
    m_firstInput = place.board * records::auxInputsPerBoard + place.panel * records::auxInputsPerPanel;
    refresh(records::auxInputsPerPanel);
}

void AuxGridModel::showReadings(const records::AiBoardParam &board, int panel,
                                const std::optional<RawInputs> &raw)
{
    // Both are cleared first, so raw and adjusted values appear and vanish together.
    m_raw.reset();
    m_values.reset();
    if (raw) {
        // raw covers the whole board, so the panel's own inputs start after those of the panels
        // before it, while auxValues gets the full set.
        const auto first = raw->begin() + panel * records::auxInputsPerPanel;
        std::copy_n(first, records::auxInputsPerPanel, m_raw.emplace().begin());
        m_values = auxValues(board, panel, *raw);
    }
    refresh(records::auxInputsPerPanel);
}

} // namespace calibration
