import { PAGE_ORIGIN } from "../../platform/shell/messages";

function isAppPageUrl(address: string): boolean {
  return parse(address)?.origin === PAGE_ORIGIN;
}

/** What the system may open for a page: web and mail addresses, never a program or a file. */
export function isExternalUrl(address: string): boolean {
  const protocol = parse(address)?.protocol ?? "";
  return ["http:", "https:", "mailto:"].includes(protocol) && !isAppPageUrl(address);
}

function parse(address: string): URL | undefined {
  return URL.canParse(address) ? new URL(address) : undefined;
}
