/*
 * Checks how typed account texts are tidied and which ledger accounts are accepted.
 */
import { expect, test } from "vitest";
import { type AccountFields, isFecAccount, tidyAccount } from "./account-record";

test("an IBAN may be typed as it is printed; the account in the books is one of the banks'", () => {
  const account: AccountFields = {
    label: "Courant ",
    bank_name: " ",
    iban: " fr76 3000\u00a04000 ",
    bic: null,
    fec_account: null,
  };
  expect(tidyAccount(account)).toMatchObject({
    label: "Courant",
    bank_name: null,
    iban: "FR7630004000",
  });
  // The limit is five digits after 512: "51200000" has exactly five and passes, "512000000" has
  // six and fails. Null passes, as the field is optional.
  const codes = [null, "512", "51200000", "512000000", "411"];
  expect(codes.map((fec_account) => isFecAccount({ ...account, fec_account }))).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
});
