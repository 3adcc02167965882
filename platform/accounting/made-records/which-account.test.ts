/*
 * Checks whichAccount case by case: the bank and IBAN that a statement names, the accounts with
 * what speaks for them, and the expected answer as a short text. Accounts start from nothingTold,
 * so a case states only the evidence that it is about. No case passes an answer that somebody
 * chose.
 */
import { expect, test } from "vitest";
import { newAccount, type PossibleAccount, whichAccount } from "./which-account";

/**
 * Leaves an account neither proven nor unlikely: 0 added is not more than 0 shared.
 */
const nothingTold = { shared: 0, added: 0, familiar: 0, goes_on: false, pays_all: false };
const account = (id: string, bank_name: string, more: Partial<PossibleAccount> = {}) => ({
  ...nothingTold,
  ...{ id, name: id, bank_name, iban: null },
  ...more,
});
const main = account("main", "Crédit Marin");
/**
 * Keeps the id of main, so both are expected under the same name.
 */
const numbered = { ...main, iban: "FR7630004000031234567890143" };
const wallet = account("wallet", "PayPal");
const iban = "FR1420041010050500013M02606";

// A bare id is a sure answer; a question mark is a doubt, after the likeliest answer if there is
// one. Where one of two accounts has these days, 5 added against 0 shared rule it out, and savings
// is left without proof: "savings?".
test.each([
  ["a new IBAN of the bank", { bank: "Crédit Marin Pro", iban }, [main], "main?"],
  ["a new IBAN of another bank", { bank: "Banque du Port", iban }, [main], newAccount],
  ["a new IBAN beside a wallet, which never has one", { iban }, [wallet], newAccount],
  [
    "a new IBAN of the bank, whose account has one",
    { bank: "Crédit Marin", iban },
    [numbered],
    newAccount,
  ],
  [
    "the same movements under another bank's name",
    { bank: "CM", iban },
    [{ ...main, shared: 9 }, wallet],
    "main",
  ],
  [
    "one movement alike, which may be chance",
    { bank: "CM", iban },
    [{ ...main, shared: 1 }],
    newAccount,
  ],
  ["an export of the bank", { bank: "Crédit Marin" }, [numbered, wallet], "main"],
  [
    "an export with other movements",
    { bank: "Crédit Marin" },
    [{ ...numbered, shared: 1, added: 3 }],
    "new?",
  ],
  [
    "a card whose purchases are one debit",
    { bank: "Crédit Marin" },
    [{ ...numbered, added: 4, pays_all: true }],
    "main",
  ],
  [
    "an export that goes on with one of two accounts",
    { bank: "Crédit Marin" },
    [numbered, account("savings", "Crédit Marin", { goes_on: true })],
    "savings",
  ],
  [
    "an export of two accounts, one of which has these days",
    { bank: "Crédit Marin" },
    [{ ...numbered, added: 5 }, account("savings", "Crédit Marin")],
    "savings?",
  ],
  [
    "an export of two accounts, one of which has its rent and fees each month",
    { bank: "Crédit Marin" },
    [{ ...numbered, familiar: 2 }, account("savings", "Crédit Marin", { familiar: 1 })],
    "main",
  ],
  [
    "an export of two accounts with one movement that may be usual on others too",
    { bank: "Crédit Marin" },
    [numbered, account("savings", "Crédit Marin", { familiar: 1 })],
    "savings?",
  ],
  [
    "an export with what is usual on an account that has other movements on these days",
    { bank: "Crédit Marin" },
    [{ ...numbered, familiar: 3, added: 5 }, account("savings", "Crédit Marin", { familiar: 1 })],
    "savings?",
  ],
  ["an export that names no bank, beside two accounts", {}, [numbered, wallet], "?"],
  ["the first wallet", { bank: "PayPal" }, [numbered], "new?"],
] as const)("%s", (_, { bank, iban }: { bank?: string; iban?: string }, accounts, expected) => {
  const found = whichAccount({ bank, iban }, accounts, undefined);
  // Without the mark, a doubt that leans to main would pass for a sure main. Its reason and name
  // are not compared.
  expect(typeof found === "string" ? found : `${found.likely ?? ""}?`).toBe(expected);
});
