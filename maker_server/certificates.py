"""A certificate authority of the server's own, made once, and the certificate that it gives the server."""
import socket
import subprocess


def lan_address():
    """The address under which phones in the same network find this machine. Sends nothing."""
    with socket.socket(socket.AF_INET, socket.SOCK_DGRAM) as probe:
        try:
            probe.connect(("192.0.2.1", 9))
            return probe.getsockname()[0]
        except OSError:
            return socket.gethostname()


def prepare(folder, host):
    def make(name, subject, *options):
        subprocess.run(["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes",
                        "-days", "3650", "-keyout", folder / f"{name}.key", "-out", folder / f"{name}.pem", "-subj",
                        f"/CN={subject}", *options], check=True, capture_output=True)

    if not (folder / "authority.pem").exists():
        make("authority", "Snap Kiosk test authority")
    host = ("IP:" if host.replace(".", "").isdigit() else "DNS:") + host
    make("server", "Snap Kiosk test server", "-CA", folder / "authority.pem", "-CAkey", folder / "authority.key",
         "-addext", "basicConstraints=critical,CA:FALSE", "-addext", f"subjectAltName=IP:127.0.0.1,DNS:localhost,{host}")
    return folder / "server.pem", folder / "server.key"
