import { chmodSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { z } from "zod";

const stored = z.record(z.string(), z.object({ type: z.literal("api"), key: z.string() }));

/** Keys of model providers, readable by their owner alone. They never leave through an answer. */
export class Credentials {
  constructor(private readonly file: string) {}

  key(providerID: string): string | undefined {
    return this.read()[providerID]?.key;
  }

  set(providerID: string, key: string): void {
    this.write({ ...this.read(), [providerID]: { type: "api", key } });
  }

  remove(providerID: string): void {
    const { [providerID]: removed, ...others } = this.read();
    if (removed) this.write(others);
  }

  private read(): z.infer<typeof stored> {
    try {
      return stored.parse(JSON.parse(readFileSync(this.file, "utf8")));
    } catch {
      // Absent or damaged: the user can enter the keys again, and everything else goes on.
      return {};
    }
  }

  private write(credentials: z.infer<typeof stored>): void {
    mkdirSync(dirname(this.file), { recursive: true });
    const next = `${this.file}.new`;
    writeFileSync(next, JSON.stringify(credentials, null, 2), { mode: 0o600 });
    // An older file of this name would have kept its own mode.
    chmodSync(next, 0o600);
    renameSync(next, this.file);
  }
}
