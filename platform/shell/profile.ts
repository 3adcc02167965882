import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { type Fields, isRecord, readJson, recordOf } from "../unknown";
import { PAGE_ORIGIN } from "./messages";

/** Offers of the browser that would lie over the pages: nobody translates or stores anything here. */
const preferences = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  profile: {
    // Scripts of shown documents could ask for passwords and start programs: pages alone run theirs.
    default_content_setting_values: { javascript: 2 },
    content_settings: { exceptions: { javascript: { [`${PAGE_ORIGIN},*`]: { setting: 1 } } } },
  },
};

function withOwn(stored: unknown, own: Fields): Fields {
  const kept = recordOf(stored);
  const changed = Object.entries(own).map(([name, value]) => [
    name,
    isRecord(value) ? withOwn(kept[name], value) : value,
  ]);
  return { ...kept, ...Object.fromEntries(changed) };
}

/** To be called while no browser uses the profile. */
export function prepareProfile(profile: string): void {
  const file = join(profile, "Default", "Preferences");
  const stored = existsSync(file) ? readJson(readFileSync(file, "utf8")) : undefined;
  const next = JSON.stringify(withOwn(stored, preferences));
  if (next === JSON.stringify(stored)) return;
  mkdirSync(dirname(file), { recursive: true });
  // Half a file, left by a full disk, would make the browser complain at every later start.
  writeFileSync(`${file}.new`, next);
  renameSync(`${file}.new`, file);
}
