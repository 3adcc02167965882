import { mkdtempSync, writeFileSync } from "node:fs";
import { createServer as createHttpServer } from "node:http";
import { createServer } from "node:https";
import { type AddressInfo, connect, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { ensureLoopbackNoProxy } from "./loopback";
import { applyNetworkSettings } from "./outgoing";

/** A self-signed authority of the name "localhost", as a company would add its own. */
const key = `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgD/r8xBa3GhnGOuXJ
cro9DlEw1DD6MCeDuiiGWixpF4KhRANCAARMFyV3QvColz3BY40kOAGj8mJs0DQH
ksYKJ/S1pU/cCjwHyP+iDVGOgWmI03A2bYSNycGOAcI35kcXhh7c1AJU
-----END PRIVATE KEY-----
`;
const certificate = `-----BEGIN CERTIFICATE-----
MIIBYTCCAQegAwIBAgIBATAKBggqhkjOPQQDAjAUMRIwEAYDVQQDDAlsb2NhbGhv
c3QwIBcNMjAwMTAxMDAwMDAwWhgPMjA5OTEyMzEyMzU5NTlaMBQxEjAQBgNVBAMM
CWxvY2FsaG9zdDBZMBMGByqGSM49AgEGCCqGSM49AwEHA0IABEwXJXdC8KiXPcFj
jSQ4AaPyYmzQNAeSxgon9LWlT9wKPAfI/6INUY6BaYjTcDZthI3JwY4BwjfmRxeG
HtzUAlSjSDBGMBQGA1UdEQQNMAuCCWxvY2FsaG9zdDAPBgNVHRMBAf8EBTADAQH/
MB0GA1UdDgQWBBT6FCcUy+yVJDql28Td8sATC8p+bTAKBggqhkjOPQQDAgNIADBF
AiAmAbvozRX8nRxGCGlD6L8TstVb4291SJVbx8fnpEjB4AIhAPHQ96+WKyMYqLB3
vc22fkhTvZP/1jsRFp4wiP9W+jx4
-----END CERTIFICATE-----
`;

afterEach(() => vi.unstubAllEnvs());

const listen = async (server: ReturnType<typeof createHttpServer>) => {
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  return (server.address() as AddressInfo).port;
};

test("requests trust an authority of the system and take the environment's proxy", async () => {
  const page = createServer({ key, cert: certificate }, (_request, response) => {
    response.end("bonjour");
  });
  const port = await listen(page);
  const asked: string[] = [];
  const proxy = createHttpServer();
  proxy.on("connect", (request, socket: Socket) => {
    asked.push(request.url ?? "");
    const server = connect(port, "127.0.0.1", () => socket.write("HTTP/1.1 200 OK\r\n\r\n"));
    server.pipe(socket).pipe(server);
  });

  const bundle = join(mkdtempSync(join(tmpdir(), "tolvo-authorities-")), "bundle.pem");
  writeFileSync(bundle, certificate);
  vi.stubEnv("SSL_CERT_FILE", bundle);
  vi.stubEnv("https_proxy", `http://127.0.0.1:${await listen(proxy)}`);
  vi.stubEnv("NO_PROXY", "");
  vi.stubEnv("no_proxy", "");
  const warn = vi.fn();
  await applyNetworkSettings(warn);
  // The machine's own names never take a proxy; this one stands for a name outside.
  vi.stubEnv("NO_PROXY", "");
  vi.stubEnv("no_proxy", "");

  const answer = await fetch(`https://localhost:${port}/`);
  expect(await answer.text()).toBe("bonjour");
  expect(asked).toEqual([`localhost:${port}`]);
  expect(warn).not.toHaveBeenCalled();
  page.close();
  proxy.close();
});

test("loopback addresses join the hosts that take no proxy, once", () => {
  const env = { NO_PROXY: " intranet.fr, LOCALHOST ,", no_proxy: "127.0.0.1,localhost,::1" };
  ensureLoopbackNoProxy(env);
  expect(env).toEqual({
    NO_PROXY: "intranet.fr,LOCALHOST,127.0.0.1,::1",
    no_proxy: "127.0.0.1,localhost,::1",
  });
});
