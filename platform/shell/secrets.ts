/*
 * Keeps secrets in the key store of the system it runs on, with a map in memory for values that
 * could not be stored there. The key store is chosen at the first call: a file of sealed texts on
 * Windows, the `security` program on macOS, `secret-tool` elsewhere if it is found. All three hide
 * behind one small interface, and each does its work by running another program.
 */
import { readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { runPowerShell } from "./powershell";
import { findProgram, runProgram } from "./programs";
import type { SecretStore } from "./shell";

/** Where the system keeps secrets for the user's account. Each call tells whether it succeeded. */
interface KeyStore {
  read(key: string): Promise<string | null>;
  write(key: string, value: string): Promise<boolean>;
  remove(key: string): Promise<boolean>;
}

/** The user may have to unlock the key store first. */
const UNLOCK_LIMIT = 60_000;

export function createSecretStore(
  application: () => { name: string; userData: string },
): SecretStore {
  let found: KeyStore | undefined;
  // `application` is asked at first use, not when the store is created. Where no key store is
  // found, nothing is remembered and the next call searches again.
  const store = () => {
    found ??= systemKeyStore(application());
    return found;
  };
  // What the system refuses to keep lasts for this run, and is never written in clear.
  const kept = new Map<string, string>();
  return {
    // The map comes first: it holds a key only after a refused write, when the system may still
    // have an older value.
    get: async (key) => kept.get(key) ?? (await store()?.read(key)) ?? null,
    async set(key, value) {
      const stored = await store()?.write(key, value);
      // Once the system has taken a value, an earlier refused one must go, or `get` would go on
      // answering with it.
      if (stored) kept.delete(key);
      else kept.set(key, value);
    },
    async delete(key) {
      kept.delete(key);
      await store()?.remove(key);
    },
  };
}

function systemKeyStore({ name, userData }: { name: string; userData: string }) {
  if (process.platform === "win32") return windowsKeyStore(join(userData, "secrets.json"));
  if (process.platform === "darwin") return macKeyStore(name);
  const program = findProgram(["secret-tool"]);
  return program ? linuxKeyStore(program, name) : undefined;
}

/** Secrets go through the program's input: arguments are visible to every user of the machine. */
function linuxKeyStore(program: string, service: string): KeyStore {
  const run = async (action: string[], key: string, input?: string) => {
    const args = [...action, "service", service, "key", key];
    return runProgram(program, args, { timeout: UNLOCK_LIMIT, ...(input ? { input } : {}) });
  };
  return {
    async read(key) {
      const { code, output } = await run(["lookup"], key);
      // A failure, a timeout (code null) and an empty output all read as no secret.
      return code === 0 && output !== "" ? output : null;
    },
    write: async (key, value) =>
      (await run(["store", `--label=${service}`], key, value)).code === 0,
    remove: async (key) => (await run(["clear"], key)).code === 0,
  };
}

function macKeyStore(service: string): KeyStore {
  // Names and values travel as hexadecimal and base64 text, which need no quoting.
  const names = (key: string) => `-s "${service}" -a ${Buffer.from(key, "utf8").toString("hex")}`;
  // With `-i` the program reads its commands from its input, so the secret does not appear among
  // the arguments; the line break ends the command.
  const run = (command: string) =>
    runProgram("security", ["-i"], { input: `${command}\n`, timeout: UNLOCK_LIMIT });
  return {
    async read(key) {
      const { output } = await run(`find-generic-password ${names(key)} -w`);
      // The output ends with a line break. Base64 text has no blanks of its own, so trimming takes
      // nothing from the value.
      const text = output.trim();
      return text === "" ? null : Buffer.from(text, "base64").toString("utf8");
    },
    async write(key, value) {
      const text = Buffer.from(value, "utf8").toString("base64");
      // `-U` replaces the value of an entry that exists already, where adding would otherwise
      // fail.
      const { errors } = await run(`add-generic-password -U ${names(key)} -w ${text}`);
      return errors.trim() === "";
    },
    async remove(key) {
      return (await run(`delete-generic-password ${names(key)}`)).errors.trim() === "";
    },
  };
}

/**
 * `$request` comes from `runPowerShell`, which also parses the JSON string printed at the end.
 * Text sealed for 'CurrentUser' opens only under the same account.
 */
const protect = `
Add-Type -AssemblyName System.Security
$bytes = [Text.Encoding]::UTF8.GetBytes($request.value)
$sealed = [Security.Cryptography.ProtectedData]::Protect($bytes, $null, 'CurrentUser')
ConvertTo-Json -InputObject ([Convert]::ToBase64String($sealed))
`;

const unprotect = `
Add-Type -AssemblyName System.Security
$sealed = [Convert]::FromBase64String($request.value)
$bytes = [Security.Cryptography.ProtectedData]::Unprotect($sealed, $null, 'CurrentUser')
ConvertTo-Json -InputObject ([Text.Encoding]::UTF8.GetString($bytes))
`;

/** The account's data protection seals each value; the sealed texts lie in a file of ours. */
function windowsKeyStore(file: string): KeyStore {
  const load = (): Record<string, string> => {
    try {
      return JSON.parse(readFileSync(file, "utf8"));
    } catch {
      return {};
    }
  };
  const save = (sealed: Record<string, string>) => {
    // The old file stays whole until the new one is completely written.
    writeFileSync(`${file}.new`, JSON.stringify(sealed, null, 2));
    renameSync(`${file}.new`, file);
  };
  return {
    async read(key) {
      const value = load()[key];
      // Starting PowerShell is slow, so an unknown key is answered without it.
      const opened = value === undefined ? null : await runPowerShell(unprotect, { value });
      return typeof opened === "string" ? opened : null;
    },
    async write(key, value) {
      const sealed = await runPowerShell(protect, { value });
      if (typeof sealed !== "string") return false;
      // The file is read after the sealing, with no await before it is saved, so that an entry
      // written in the meantime is kept.
      save({ ...load(), [key]: sealed });
      return true;
    },
    async remove(key) {
      const { [key]: _removed, ...rest } = load();
      save(rest);
      return true;
    },
  };
}
