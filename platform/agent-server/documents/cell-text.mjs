/** Formats that every program knows by their numbers, as far as they write days and times. */
const usual = [
  { code: "d", numbers: [14, 15, 16, 17, 22, [27, 36], [50, 58]] },
  { code: "h:m", numbers: [[18, 21], 45, 47] },
  { code: "[h]:m", numbers: [46] },
];

/** @param {string} number */
export function formatCode(number) {
  const found = usual.find(({ numbers }) =>
    numbers.some((known) => {
      const [first = 0, last = first] = [known].flat();
      return Number(number) >= first && Number(number) <= last;
    }),
  );
  return found?.code ?? "";
}

/**
 * What a cell says. Days, times and durations are numbers that only their format tells.
 * @param {{ type: string, format: string, value: string, isComputed: boolean }} cell
 * @param {boolean} isOfOldMac whose calendar begins four years later
 */
export function cellText({ type, format, value, isComputed }, isOfOldMac) {
  // Programs that write workbooks leave the computing to those that open them.
  if (value === "") return isComputed && type !== "str" ? "[non calculé]" : "";
  if (type === "b") return value === "1" ? "true" : "false";
  if (type === "d") return momentText(new Date(value));
  if (type !== "n") return value.replace(/\s+/g, " ");
  const number = Number(value);
  const kind = kindOf(format);
  if (kind === "duration") return clockText(Math.round(number * 86_400));
  if (kind === "number" || number < 0) return String(Number(number.toPrecision(15)));
  if (number < 1) return clockText(Math.round(number * 86_400));
  const days = number - 25_569 + (isOfOldMac ? 1462 : 0);
  return momentText(new Date(Math.round(days * 86_400) * 1000));
}

/** @param {string} format */
function kindOf(format) {
  const letters = format.replace(/"[^"]*"|\\.|\[(?![hms]+\])[^\]]*\]|[_*]./gi, "").split(";", 1)[0];
  if (/\[[hms]+\]/i.test(letters ?? "")) return "duration";
  // Seconds may have a fraction; all other figures write an amount.
  const isDay =
    /[dmyhs]/i.test(letters ?? "") && !/[#0?]/.test(letters?.replace(/s\.0+/i, "") ?? "");
  return isDay ? "moment" : "number";
}

/** @param {number} seconds */
function clockText(seconds) {
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  const [hours, minutes, rest] = parts.map((part) => String(part).padStart(2, "0"));
  return rest === "00" ? `${hours}:${minutes}` : `${hours}:${minutes}:${rest}`;
}

/** @param {Date} moment */
function momentText(moment) {
  const [day, time = ""] = moment
    .toISOString()
    .replace(/(:00)?\.\d+Z$/, "")
    .split("T");
  // A time of day is stored as a part of the day before the calendar begins.
  if (day === "1899-12-30") return time;
  return time === "00:00" ? day : `${day}T${time}`;
}
