import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { rootCertificates } from "node:tls";
import { promisify } from "node:util";

const run = promisify(execFile);

const bundles = [
  "/etc/ssl/certs/ca-certificates.crt",
  "/etc/pki/tls/certs/ca-bundle.crt",
  "/etc/ssl/ca-bundle.pem",
  "/etc/ssl/cert.pem",
];

const keychains = [
  "/System/Library/Keychains/SystemRootCertificates.keychain",
  "/Library/Keychains/System.keychain",
];

const readWindowsStores = `
Get-ChildItem Cert:\\LocalMachine\\Root, Cert:\\CurrentUser\\Root | ForEach-Object {
  "-----BEGIN CERTIFICATE-----"
  [Convert]::ToBase64String($_.RawData, "InsertLineBreaks")
  "-----END CERTIFICATE-----"
}`;

/** Authorities that this machine trusts and the runtime doesn't know, a company's own for instance. */
export async function addedAuthorities(): Promise<string[]> {
  const known = new Set(rootCertificates.map(withoutBlanks));
  const system = (await systemCertificates()).match(
    /-----BEGIN CERTIFICATE-----[^-]+-----END CERTIFICATE-----/g,
  );
  const added = new Map((system ?? []).map((pem) => [withoutBlanks(pem), pem]));
  return [...added].filter(([key]) => !known.has(key)).map(([, pem]) => pem);
}

async function systemCertificates(): Promise<string> {
  const options = { maxBuffer: 32 * 1024 * 1024, windowsHide: true };
  if (process.platform === "darwin") {
    return (await run("security", ["find-certificate", "-a", "-p", ...keychains], options)).stdout;
  }
  if (process.platform === "win32") {
    const command = ["-NoProfile", "-NonInteractive", "-Command", readWindowsStores];
    return (await run("powershell.exe", command, options)).stdout;
  }
  const candidates = process.env.SSL_CERT_FILE ? [process.env.SSL_CERT_FILE] : bundles;
  for (const path of candidates) {
    const text = await readFile(path, "utf8").catch(() => undefined);
    if (text !== undefined) return text;
  }
  throw new Error(`No certificate list found in ${candidates.join(", ")}`);
}

function withoutBlanks(pem: string): string {
  return pem.replace(/\s/g, "");
}
