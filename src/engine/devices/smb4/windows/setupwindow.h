/*
 * Declares the set-up window for positions on SMB4 boards. The private overrides are reached
 * through SetupWindow, which decides when a place is shown, saved, released or copied, while the
 * helpers for the plug-in and the modules belong to this window alone.
 */
#pragma once

#include "engine/devices/smb4/setup/assignment.h"
#include "engine/devices/smbsetup/setupwindow.h"

namespace engine::devices::smb4 {

// setupwindow.cpp lays it out and shows positions; setupcommands.cpp has what its buttons do.
class TSetupSMB4Form : public SetupWindow
{
public:
    TSetupSMB4Form();

private:
    QWidget *assignmentPanel();
    QWidget *positionPanel();
    QWidget *pluginPanel();

    void enableCommands() override;
    void showPlace() override;
    void showPositionList(const PositionSetup &setup); // with its bus settings and plug-in
    void showBusType() override;
    void enableRowButtons(bool enabled);

    bool savePosition() override;
    void releasePlace(Place place) override;
    void copyFrom(Place from, ListKind kind) override;
    void copyTo(const std::vector<int> &channels) override;
    void copyToChannel(int channel, const PositionDraft &source, const TQSCIPosSettings &plugin);
    void togglePlugin();
    void disablePlugin(Place place);
    void setAndLoadPlugin();
    // Takes a plain function pointer, so a lambda passed here can't capture anything.
    void resetModules(bool (*reset)(int board));

    // These pointers have no initial value, so nothing may read them before they are assigned.
    ScanListPage *m_batteryPage;
    QCheckBox *m_pluginEnabled;
    QLineEdit *m_pluginFile, *m_pluginComments;
};

} // namespace engine::devices::smb4
