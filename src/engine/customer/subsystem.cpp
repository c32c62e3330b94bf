#include "engine/base/subsystem.h"

#include "engine/base/neighbours/dialogs.h"
#include "engine/customer/kelvora/reportrequests.h"
#include "engine/customer/pelmar/evaluation.h"
#include "engine/customer/pelmar/mainform.h"
#include "engine/customer/thermocouples/verifyform.h"
#include "engine/customer/vesk/screen.h"
#include "records/vocabulary.h"

namespace engine::customer {
namespace {

void StartCustomerScreen(int customerMode)
{
    if (customerMode == records::VeskGui)
        vesk::startScreen();
    else if (customerMode == records::ThermocoupleVerification)
        startVerification();
}

} // namespace

Subsystem subsystem()
{
    return {.units = {&vesk::screenUnit(), &pelmarDataUnit(), &pelmarScreenUnit(), &verificationUnit()},
            .enterCalls = [] {
                neighbours::Dialogs &calls = neighbours::dialogs();
                calls.StartCustomerScreen = StartCustomerScreen;
                calls.ProcessChanStat = vesk::ProcessChanStat;
                calls.StartPelmar = StartPelmar;
                calls.LoadPelmarData = LoadPelmarData;
                calls.UpdatePelmarData = UpdatePelmarData;
                calls.CheckKelvoraReports = CheckKelvoraReports;
            }};
}

} // namespace engine::customer
