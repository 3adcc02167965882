/** The bank's account in the books. */
export const FEC_ACCOUNT_PATTERN = /^512\d{0,5}$/;

export const normalizeIban = (typed: string) => typed.replace(/\s/g, "").toUpperCase();

const BANK_IDENTITY_FIELDS = ["bank_name", "iban", "bic"];

/** Such a change goes through the bank's own action. */
export const isBankIdentityPatch = (patch: object) =>
  BANK_IDENTITY_FIELDS.some((field) => field in patch);
