/** Numbers that hold a check on themselves: a slip of a key shows. */

export function isIban(text: string): boolean {
  if (!/^[A-Z]{2}[0-9]{2}[A-Z0-9]{4,30}$/.test(text)) return false;
  const turned = text.slice(4) + text.slice(0, 4);
  const digits = turned.replace(/[A-Z]/g, (letter) => String(Number.parseInt(letter, 36)));
  return BigInt(digits) % 97n === 1n;
}

/** An IBAN as banks print it. */
export const inGroups = (iban: string) => iban.replace(/.{4}(?=.)/g, "$& ");

/** How long the IBANs of each country are. */
const ibanLengths = new Map(
  `NO15 BE16 DK18 FI18 FK18 FO18 GL18 NL18 SD18 MK19 SI19 AT20 BA20 EE20 KZ20 LT20 LU20 MN20 XK20 CH21 HR21
  LI21 LV21 BG22 BH22 CR22 DE22 GB22 GE22 IE22 ME22 RS22 VA22 AE23 GI23 IL23 IQ23 OM23 SO23 TL23 AD24 CZ24
  ES24 MD24 PK24 RO24 SA24 SE24 SK24 TN24 VG24 LY25 PT25 ST25 IS26 TR26 BI27 DJ27 FR27 GR27 IT27 MC27 MR27
  SM27 AL28 AZ28 BY28 CY28 DO28 GT28 HU28 LB28 NI28 PL28 SV28 BR29 EG29 PS29 QA29 UA29 JO30 KW30 MU30 YE30
  MT31 SC31 LC32 RU33`
    .split(/\s+/)
    .map((entry) => [entry.slice(0, 2), Number(entry.slice(2))]),
);

/** Typed for a digit, or to pass for one. */
const withDigits = (text: string) => text.replace(/O/g, "0").replace(/[IL]/g, "1");

/** All accounts in a text that people read, as IBANs, however they are spaced. */
export function accountsIn(text: string): string[] {
  const plain = text.normalize("NFKC").toUpperCase();
  return [...new Set([...ibansIn(plain), ...frenchAccountsIn(plain)])];
}

function ibansIn(text: string): string[] {
  const signs = text.replace(/[^A-Z0-9]/g, "");
  return [...signs.matchAll(/(?=([A-Z]{2})[\dOIL]{2})/g)].flatMap(({ index, 1: country = "" }) => {
    const length = ibanLengths.get(country);
    const found = signs.slice(index, index + (length ?? 0));
    const isNumber = (iban: string) =>
      iban.length === length &&
      // Words with a number among them would pass the check now and then.
      iban.replace(/\D/g, "").length >= length * 0.6 &&
      isIban(iban);
    return [found, country + withDigits(found.slice(2))].filter(isNumber).slice(0, 1);
  });
}

const digits = (count: number) => `\\d(?:[^\\p{L}\\d]{0,2}\\d){${count - 1}}`;

/** Bank, branch, account and key, often with their names between them. */
const frenchAccount = new RegExp(
  `(?<!\\d)(?=(${[5, 5, 11, 2].map(digits).join("\\D{0,24}")})(?!\\d))`,
  "gu",
);

/** The key makes the check digits of all their IBANs 76. */
const frenchAccountsIn = (text: string) =>
  [...text.replace(/[OIL]+(?=\d)|(?<=\d)[OIL]+/g, withDigits).matchAll(frenchAccount)]
    .map(([, account = ""]) => `FR76${account.replace(/\D/g, "")}`)
    .filter(isIban);

/** Every second digit counts twice; what they add up to ends in 0. */
export function isSiren(text: string): boolean {
  if (!/^\d{9}$/.test(text)) return false;
  const sum = [...text].reduce((all, digit, index) => {
    const value = Number(digit) * (index % 2 === 0 ? 1 : 2);
    return all + (value > 9 ? value - 9 : value);
  }, 0);
  return sum % 10 === 0;
}
