"""A mail server for tests: mailserver.py PORT plain|slow|starttls|tls [CERTIFICATE KEY]

Prints every mail that it takes, each ended by a zero byte.
"""
import asyncio
import email
import email.policy
import ssl
import subprocess
import sys
import tempfile
import time

from aiosmtpd.controller import Controller
from aiosmtpd.smtp import AuthResult


def show(text):
    sys.stdout.buffer.write(text.encode() + b"\0")
    sys.stdout.flush()


class Handler:
    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith("refused"):
            return "550 no such user"
        envelope.rcpt_tos.append(address)
        return "250 OK"

    async def handle_DATA(self, server, session, envelope):
        mail = email.message_from_bytes(envelope.content, policy=email.policy.default)
        text = f"to: {','.join(envelope.rcpt_tos)}\nfrom: {mail['from']}\nsubject: {mail['subject']}\n"
        text += mail.get_body().get_content().replace("\r\n", "\n")
        for part in mail.iter_attachments():
            text += f"attached {part.get_filename()}: {part.get_content().decode()}\n"
        if mode == "slow":
            await asyncio.sleep(30)
        show(text)
        return "250 OK"


def own_certificate():
    folder = tempfile.mkdtemp()
    certificate, key = folder + "/certificate.pem", folder + "/key.pem"
    subprocess.run(["openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=127.0.0.1",
                    "-addext", "subjectAltName=IP:127.0.0.1", "-keyout", key, "-out", certificate],
                   check=True, stderr=subprocess.DEVNULL)
    return certificate, key


def authenticate(server, session, envelope, mechanism, data):
    is_known = (data.login, data.password) == (b"tester", b"secret")
    return AuthResult(success=is_known, handled=is_known)


port, mode, *files = sys.argv[1:]
options = {}
if mode not in ("plain", "slow"):
    context = ssl.create_default_context(ssl.Purpose.CLIENT_AUTH)
    context.load_cert_chain(*(files or own_certificate()))
    options = {"authenticator": authenticate, "auth_required": True, "auth_require_tls": mode == "starttls"}
    options["tls_context" if mode == "starttls" else "ssl_context"] = context
Controller(Handler(), hostname="127.0.0.1", port=int(port), **options).start()
show("ready\n")
while True:
    time.sleep(1)
