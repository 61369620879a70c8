#!/usr/bin/env python3
"""A registration server, and some bad ones, for the tests: local_server.py CONTROL_PORT

It connects to the test's control port, sends the port that it serves, one that only tells whether it is
spoken to with TLS and one that refuses connections, then a line for each thing that it is told, and ends when
the test closes that connection.
"""
import os
import socket
import sys
import threading
import time
import xmlrpc.client
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer

control = socket.create_connection(("127.0.0.1", int(sys.argv[1])))
control_lock = threading.Lock()


def tell(*words):
    with control_lock:
        control.sendall(("\t".join(str(word) for word in words) + "\n").encode())


def plain(value):
    """Every text of the value in one line: bytes are UTF-8 here."""
    if isinstance(value, xmlrpc.client.Binary):
        return value.data.decode()
    if isinstance(value, dict):
        return ",".join(f"{key}={plain(item)}" for key, item in value.items())
    return str(value)


def answer(method, parameters):
    """The result of a method of a well-behaved server."""
    if method == "echo":
        return parameters[0]
    if method == "fault":
        raise xmlrpc.client.Fault(100, "NO_SUCH_USER")
    if method == "member":
        return {"name": "Zo\u00eb", "age": 7, "": "nobody"}
    if method == "sendRegistration":
        return "NewThanks:http://localhost/thanks?id=%u"
    if method in ("getUserInfo", "createUser"):
        account = parameters[0]["email"] if method == "createUser" else parameters[0]
        name = account.partition("@")[0]
        if name == "full":
            return {"dob": "1990-03-07", "language": "de", "country": "DE", "globalOptin": "TRUE",
                    "thirdPartyOptin": "yes", "userId": "4711"}
        if name == "sparse":
            return {"country": "FR", "userId": "4712"}
        if name == "new":
            return "4713"
        raise xmlrpc.client.Fault(5 if name == "broken" else 100, name)
    raise xmlrpc.client.Fault(1, "no such method")


class Handler(BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def log_message(self, *_):
        pass

    def reply(self, body, status=200, length=None, headers=()):
        self.send_response(status)
        self.send_header("Content-Length", len(body) if length is None else length)
        # Unless it is told, the client sends its next request into the connection while that is being closed.
        self.send_header("Connection", "close")
        for name, value in headers:
            self.send_header(name, value)
        self.end_headers()
        self.wfile.write(body)

    def do_GET(self):
        tell("GET", self.path)
        pages = {
            "/server.rpc": f"http://localhost:{self.server.server_port}/xmlrpc\r\n",
            "/empty.rpc": "",
            "/ftp.rpc": "ftp://localhost/xmlrpc",
            "/nopath.rpc": "https://localhost",
            "/login.rpc": "<!DOCTYPE html><title>Log in</title>",
            "/tls.rpc": f"https://localhost:{tls_listener.getsockname()[1]}/xmlrpc",
        }
        if self.path in pages:
            self.reply(pages[self.path].encode())
        elif self.path == "/silent":
            time.sleep(60)
        elif self.path == "/proxy":
            self.reply(b"", 407, headers=[("Proxy-Authenticate", 'Basic realm="x"')])
        else:
            self.reply(b"gone", 404)

    def do_POST(self):
        body = self.rfile.read(int(self.headers["Content-Length"]))
        parameters, method = xmlrpc.client.loads(body)
        requestor = self.headers.get("Hubwell-RequestorID", "-")
        tell(self.path, self.headers["Content-Type"], requestor, method, *map(plain, parameters))
        try:
            result = xmlrpc.client.dumps((answer(method, parameters),), methodresponse=True)
        except xmlrpc.client.Fault as fault:
            result = xmlrpc.client.dumps(fault, methodresponse=True)
        result = result.encode()
        path = self.path.split("?")[0]
        if path == "/html":
            self.reply(b"<!DOCTYPE html><title>Log in</title><p>Please log in to this network.")
        elif path == "/xhtml":
            self.reply(b"<html><body><struct><member><name>a</name></member></struct></body></html>")
        elif path == "/novalue":
            self.reply(b"<methodResponse><params/></methodResponse>")
        elif path == "/badfault":
            self.reply(b"<methodResponse><fault><value>x</value></fault></methodResponse>")
        elif path == "/entities":
            self.reply(b'<!DOCTYPE methodResponse [<!ENTITY a "text">]><methodResponse><params><param><value>'
                       b"&a;&a;</value></param></params></methodResponse>")
        elif path == "/foreign":
            text = "YW" + "".join(map(chr, range(0x80, 0x800))) + "Jj"
            self.reply(f"<methodResponse><params><param><value><base64>{text}</base64></value></param></params>"
                       "</methodResponse>".encode())
        elif path == "/deep":
            self.reply(b"<methodResponse>" + 300000 * b"<value>" + 300000 * b"</value>" + b"</methodResponse>")
        elif path == "/many":
            self.reply(b"<methodResponse><params><param><value><array><data>" + 20000 * b"<value/>"
                       + b"</data></array></value></param></params></methodResponse>")
        elif path == "/attributes":
            attributes = "".join(f" a{i}=''" for i in range(20000))
            self.reply(f"<methodResponse><params{attributes}><param><value>x</value></param></params>"
                       "</methodResponse>".encode())
        elif path == "/redirect":
            self.reply(b"", 302, headers=[("Location", "/xmlrpc")])
        elif path == "/error":
            self.reply(result, 500)
        elif path == "/nothing":
            self.reply(b"")
        elif path == "/longer":  # than announced
            self.reply(result + b"<more>" * 100, length=len(result))
        elif path == "/shorter":
            self.reply(result, length=len(result) + 1)
        elif path == "/huge":
            self.reply(result, length=4294967295)
        elif path == "/large":
            self.reply(result, length=16 * 1024 * 1024 + 1)
        elif path == "/silent":
            time.sleep(60)
        elif path == "/endless":
            self.send_response(200)
            self.send_header("Transfer-Encoding", "chunked")
            self.end_headers()
            end = time.monotonic() + 20
            while time.monotonic() < end:
                self.wfile.write(b"8000\r\n" + 0x8000 * b" " + b"\r\n")
        elif path == "/dripping":
            self.reply(result, length=16 * 1024 * 1024)
            end = time.monotonic() + 20
            while time.monotonic() < end:
                self.wfile.write(b" ")
                time.sleep(0.01)
        else:
            self.reply(result)


def watch_tls():
    while True:
        client, _ = tls_listener.accept()
        tell("TLS" if client.recv(1) == b"\x16" else "no TLS")
        client.close()


tls_listener = socket.create_server(("127.0.0.1", 0))
threading.Thread(target=watch_tls, daemon=True).start()
server = ThreadingHTTPServer(("127.0.0.1", 0), Handler)
threading.Thread(target=server.serve_forever, daemon=True).start()
closed = socket.socket()
closed.bind(("127.0.0.1", 0))
tell(server.server_port, tls_listener.getsockname()[1], closed.getsockname()[1])
try:
    control.recv(1)
except ConnectionError:
    pass
os._exit(0)
