import { type LawRow, lawOf } from "../records/law";
import { readOnce } from "./database";

/** The law as the books' own functions know it, for rules that ask no database. */
export const loadLaw = readOnce(async (tx) =>
  lawOf(await tx.all<LawRow>("SELECT name, valid_from, value FROM ref_law ORDER BY valid_from")),
);
