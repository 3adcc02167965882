/*
 * Gives an installation a stable anonymous hash and keeps a mark that its first run was told of.
 * The hash comes from a random id that is kept in memory, else read from the id file, else made
 * and written. Deleting that file thus leads to a new hash in the next run.
 */
import { createHash, randomBytes } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const prefix = "tolvo-local-secret:v1:";

/** Tells installations apart without telling whose they are. */
export class Installation {
  private id: string | undefined;

  constructor(private readonly folder: string) {}

  /** Only this digest of the id leaves the machine. */
  get hash(): string {
    this.id ??= this.readId() ?? this.makeId();
    return createHash("sha256").update(this.id).digest("base64url");
  }

  /** Whether the first run has been told of; a doubt counts as yes. */
  get seen(): boolean {
    return existsSync(this.seenFile);
  }

  markSeen(): void {
    this.write(this.seenFile, JSON.stringify({ sentAt: new Date().toISOString() }));
  }

  private get idFile(): string {
    return join(this.folder, "installation-id.local");
  }

  private get seenFile(): string {
    return join(this.folder, "install-seen.json");
  }

  private readId(): string | undefined {
    try {
      const text = readFileSync(this.idFile, "utf8").trim();
      // A file without the prefix counts as no id, so makeId then overwrites it.
      if (!text.startsWith(prefix)) return undefined;
      return Buffer.from(text.slice(prefix.length), "base64url").toString("utf8") || undefined;
    } catch {
      return undefined;
    }
  }

  private makeId(): string {
    const id = randomBytes(32).toString("base64url");
    this.write(this.idFile, `${prefix}${Buffer.from(id).toString("base64url")}\n`);
    return id;
  }

  private write(path: string, text: string): void {
    // The mode given to mkdirSync does not touch a folder that exists, hence the chmodSync, whose
    // failure is let pass.
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    try {
      chmodSync(this.folder, 0o700);
    } catch {}
    writeFileSync(path, text, { mode: 0o600 });
  }
}
