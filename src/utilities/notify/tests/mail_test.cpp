#include "utilities/notify/core/securemail.h"
#include "utilities/notify/tests/mailserver.h"

namespace notify {
namespace {

TSSLEmail mailTo(const QString &address, int port)
{
    TSSLEmail mail;
    mail.edSMTPServer = "127.0.0.1";
    mail.edSMTPPort = port;
    mail.edSSLConnection = false;
    mail.edSenderName = "Lab \"1\"";
    mail.edSenderEmail = "tester@lab.example";
    mail.edToEmail = address;
    mail.edSubject = "Alarm from Prüfstand\r\nBcc: thief@example.com";
    mail.edBody = {"Report", "", "Zelle 3 über 45 °C"};
    return mail;
}

TEST(Mail, ReachesTheServerAsItWasWritten)
{
    MailServer server(25);
    auto mail = mailTo("night@lab.example", 25);
    test::must(mail.SendEmail());
    EXPECT_EQ(server.next(), "to: night@lab.example\nfrom: \"Lab \\\"1\\\"\" <tester@lab.example>\n"
                             "subject: Alarm from Prüfstand Bcc: thief@example.com\n"
                             "Report\n\nZelle 3 über 45 °C\n");

    mail.AddAttachment("C:\\missing.txt");
    mail.AddAttachment(test::putFile("C:\\log.txt", "content"));
    test::must(mail.SendEmail());
    EXPECT_TRUE(server.next().endsWith("attached log.txt: content\n"));

    mail.edSenderEmail = "Trevik tester <tester@lab.example>";
    mail.edToEmail = "Lee, Ann <ann@lab.example>";
    test::must(mail.SendEmail());
    EXPECT_TRUE(
        server.next().startsWith("to: ann@lab.example\nfrom: \"Lab \\\"1\\\"\" <tester@lab.example>\n"));

    mail.edToEmail = "refused@lab.example";
    const auto refused = mail.SendEmail();
    ASSERT_FALSE(refused);
    EXPECT_TRUE(refused.error().contains("550")) << refused.error().toStdString();
    EXPECT_EQ(mail.lastReply(), 550);
}

// The server refuses what it doesn't know, and says so.
TEST(Mail, DropsNobodyBesideAnAddress)
{
    for (const auto &[given, header] :
         {std::pair("operators,night@lab.example", "To: operators, night@lab.example\r\n"),
          std::pair("ann@lab.example; bob@lab.example", "To: ann@lab.example; bob@lab.example\r\n")})
        EXPECT_TRUE(mailTo(given, 25).message().contains(header)) << given;
}

TEST(Mail, GoesToNoServerThatIsntSecureWhenItMustBe)
{
    MailServer plain(587), stranger(465, "tls");
    for (const int port : {587, 465}) {
        auto mail = mailTo("night@lab.example", port);
        mail.edSSLConnection = true;
        mail.edUserName = "tester";
        mail.edPassword = "secret";
        EXPECT_FALSE(mail.SendEmail()) << port;
    }
    EXPECT_EQ(plain.next(std::chrono::milliseconds(100)) + stranger.next(std::chrono::milliseconds(100)), "");
}

} // namespace
} // namespace notify
