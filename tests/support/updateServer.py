# updateServer.py FOLDER [CERTIFICATE]: an update server, with TLS when it has a certificate. Prints its port.
import logging
import sys

from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import FTPHandler, TLS_DTPHandler, TLS_FTPHandler
from pyftpdlib.servers import FTPServer


class SecureData(TLS_DTPHandler):
    """libcurl greets on the data connection before it says what it wants, which the library takes for an end."""

    def readable(self):
        return self._ssl_accepting or super().readable()


def breaking(data_channel):
    """Files named "broken" end after half of their bytes."""

    class Breaking(data_channel):
        sent = 0

        def send(self, data):
            name = getattr(self.file_obj, "name", "")
            if name.endswith("broken") and self.sent:
                self.close()
                return 0
            self.sent += 1
            return super().send(data)

    return Breaking


logging.basicConfig(level=logging.ERROR)
folder, certificate = sys.argv[1], sys.argv[2] if len(sys.argv) > 2 else None
handler = TLS_FTPHandler if certificate else FTPHandler
handler.authorizer = DummyAuthorizer()
handler.authorizer.add_user("update", "secret", folder, perm="elradfmw")
handler.authorizer.add_user("second", "", folder, perm="elr")
if certificate:
    handler.certfile = certificate
    handler.tls_control_required = handler.tls_data_required = True
handler.dtp_handler = breaking(SecureData if certificate else handler.dtp_handler)
handler.ac_out_buffer_size = 4096
handler.auth_failed_timeout = 0
server = FTPServer(("127.0.0.1", 0), handler)
print(server.socket.getsockname()[1], flush=True)
server.serve_forever()
