#include "fralib/link/inquiry.h"

namespace fralib {

FraInquiry inquire(TUDPForm &link, int FRANum, records::TFRAStat &status)
{
    const FraInquiry answer = link.FRAInquire(FRANum);
    status.CommStat = answer;
    if (answer == FraInquiry::Status || answer == FraInquiry::DataPoint) {
        status.FRA01_Recv = platform::valueAt<records::TFRA01_Recv>(link.GetRawData());
        status.DataPoint = answer == FraInquiry::DataPoint;
    } else if (answer == FraInquiry::WantsSystem) {
        link.ResetFRACMD(FRANum, ResetLevel::CheckPrograms);
    } else if (answer == FraInquiry::WantsDownload) {
        link.ResetFRACMD(FRANum, ResetLevel::CheckAndRestart);
        link.SetToFRAsystem(FRANum);
    }
    return answer;
}

} // namespace fralib
