import { type Law, type LawRow, lawOf } from "../records/law";
import type { Reader } from "./database";

/** The law as the books' own functions know it, for rules that ask no database. */
export const loadLaw = async (tx: Reader): Promise<Law> =>
  lawOf(await tx.all<LawRow>("SELECT name, valid_from, value FROM ref_law ORDER BY valid_from"));
