/*
 * Takes the present password and the new one twice, and checks them in that order. The new
 * password goes into a copy of the setup, which the station takes over only after StoreSetup has
 * succeeded, so a failed store leaves the station as it was. Each refusal puts the focus on the
 * field to correct.
 */
#include "engine/customer/vesk/windows/passwordform.h"

#include "engine/customer/vesk/login.h"
#include "engine/customer/vesk/stores.h"
#include "platform/messages.h"
#include "platform/texts/text.h"
#include "widgets/fields/controls.h"
#include "widgets/fields/form.h"

#include <QPointer>

namespace engine::customer::vesk {

using namespace widgets;

TVESKPWForm::TVESKPWForm(Station &station, Mode PWtype, QWidget *parent)
    : Dialog("TVESKPWForm", "Set password", parent), m_station(station), m_role(PWtype)
{
    auto *form = add(new Form);
    m_present = form->add("Present password", secretField("PresentPWEdit"));
    m_new = form->add("New password", secretField("NewPWEdit"));
    m_repeated = form->add("Repeat new password", secretField("RepNewPWEdit"));
    addOkCancel([this] { return changePassword(); });
    m_present->setFocus();
}

bool TVESKPWForm::changePassword()
{
    constexpr qsizetype shortestPassword = 3;
    const auto refuse = [](const QString &text, QWidget *field) {
        platform::notify({.text = text});
        field->setFocus();
        return false;
    };
    const QString password = platform::trim(m_new->text());
    const QPointer self(this); // the window can be closed while a password is hashed
    const bool isKnown = passwordMatches(m_station.SetupData, m_role, m_present->text());
    // Comes before any member is touched: with the window gone, the fields and m_station can't be
    // used. The same holds after setPassword.
    if (!self)
        return false;
    if (!isKnown)
        return refuse("Wrong password", m_present);
    if (password != platform::trim(m_repeated->text()))
        return refuse("The new password is not repeated correctly", m_repeated);
    // Measured after trimming, so " ab " counts as 2 characters and is refused.
    if (password.size() < shortestPassword)
        return refuse("The new password is too short", m_new);

    TSetupData changed = m_station.SetupData;
    setPassword(changed, m_role, password);
    if (!self)
        return false;
    if (const Result<void> stored = StoreSetup(changed); !stored)
        return refuse(stored.error(), m_new);
    m_station.SetupData = changed;
    m_station.AdminMode = Mode::Production;
    return true;
}

} // namespace engine::customer::vesk
