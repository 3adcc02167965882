import { expect, test } from "vitest";
import { Database } from "../core/database";
import { openBookkeeping } from "../testing/bookkeeper";
import { vatTakenOver } from "./vat-taken-over";

test("VAT that was taken over waits on when another claim is given up", async () => {
  const desk = await openBookkeeping();
  const write = async (type_od: string, day: string, lignes: object[]) => {
    const entry = { type_od, date_piece: `${desk.year}-${day}`, libelle: day, lignes };
    await desk.done("od_manual_action", "CREATE", { ...entry, justification: "Essai" });
    await desk.approveAll();
  };
  await write("soldes_depart", "01-01", [
    { compte: "411", debit: 2400, tiers_name: "Alpha" },
    { compte: "4458", credit: 400 },
    { compte: "101", credit: 2000 },
  ]);
  await write("autre", "06-01", [
    { compte: "654", debit: 2500 },
    { compte: "4458", debit: 400 },
    { compte: "44571", debit: 100 },
    { compte: "411", credit: 3000, tiers_name: "Beta" },
  ]);
  const database = new Database(desk.books.address);
  const held = await database.read((tx) => vatTakenOver(tx, `${desk.year}-12-31`));
  expect(held).toEqual({ owed: 400, deductible: 0 });
  await database.close();
  await desk.books.close();
});
