/*
 * Checks the shape of a SIREN, and that a call is meant for the company of this folder.
 */
import { basename } from "node:path";
import { z } from "zod";
import type { Reader } from "../core/database";
import { text } from "../core/fields";
import { Refusal } from "../core/refusal";
import type { Call } from "../core/tool";

export const siren = text.pipe(z.string().regex(/^\d{9}$/, "Neuf chiffres attendus"));

/** A company keeps its SIREN, and the working folder bears it. */
export async function checkSiren(tx: Reader, given: string, { company }: Call): Promise<void> {
  const folder = basename(company.folder);
  const stored = await tx.first<{ siren: string }>("SELECT siren FROM company");
  // The stored number counts first, then a folder named by nine digits. With neither, the given
  // one is compared with itself and passes, which lets a new company begin.
  const expected = stored?.siren ?? (/^\d{9}$/.test(folder) ? folder : given);
  if (given !== expected) {
    throw new Refusal(
      "Le numéro SIREN ne correspond pas à la société de ce dossier\u00a0: une autre se crée par «\u00a0Nouvelle société\u00a0», dans les paramètres.",
    );
  }
}
