"""The maker's servers, as the registration wizard sees them, and some that behave badly."""
import threading
import xmlrpc.client
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer


class RegistrationServer:
    """Serves on this machine. `mode` says how it answers calls: well, or as one of the bad ones below."""

    def __init__(self):
        self.mode = "good"
        self.calls = []  # method and parameters
        self.answers = {"sendRegistration": "ok:", "createUser": "4711"}
        self.port = 0
        self._released = threading.Event()
        self.open()

    def open(self):
        """Listens, after close() on the same port."""
        outer = self
        self._released.clear()

        class Handler(BaseHTTPRequestHandler):
            def log_message(self, *_):
                pass

            def do_GET(self):
                self.reply(f"http://127.0.0.1:{outer.port}/xmlrpc\r\n".encode())

            def do_POST(self):
                body = self.rfile.read(int(self.headers["Content-Length"]))
                outer.answer(self, *xmlrpc.client.loads(body, use_builtin_types=True))

            def reply(self, body, status=200, length=None, **headers):
                self.send_response(status)
                self.send_header("Content-Length", str(length or len(body)))
                for name, value in headers.items():
                    self.send_header(name, value)
                self.end_headers()
                self.wfile.write(body)

        self._server = ThreadingHTTPServer(("127.0.0.1", self.port), Handler)
        self._server.daemon_threads = True
        self.port = self._server.server_port
        threading.Thread(target=self._server.serve_forever, daemon=True).start()

    def close(self):
        self._released.set()  # those that still wait for an answer
        self._server.shutdown()
        self._server.server_close()

    def answer(self, request, parameters, method):
        self.calls.append((method, parameters))
        result = self.answers.get(method, xmlrpc.client.Fault(1, "no such method"))
        if callable(result):
            result = result(*parameters)
        if self.mode == "fault":
            result = xmlrpc.client.Fault(7, "Out of order")
        if not isinstance(result, xmlrpc.client.Fault):
            result = (result,)
        body = xmlrpc.client.dumps(result, methodresponse=True).encode()
        if self.mode == "web page":
            request.reply(b"<!DOCTYPE html><title>Log in</title><p>Please log in to this network.")
        elif self.mode == "redirect":
            request.reply(b"", 302, Location="/elsewhere")
        elif self.mode == "longer than announced":
            request.reply(body, length=len(body) - 20)
        elif self.mode == "no answer":
            self._released.wait(120)
        else:
            request.reply(body)

    def configure(self, folder):
        """Tells the wizard in the folder where its servers are."""
        address = f"http://127.0.0.1:{self.port}"
        (folder / "Joinwell.ini").write_text(
            f"[Servers]\r\nRedirect={address}/server.rpc\r\nRegistration={address}/xmlrpc\r\n"
            f"Accounts={address}/accounts\r\nUpdates={address}/updates\r\n")
