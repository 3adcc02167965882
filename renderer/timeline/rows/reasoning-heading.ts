/** How thoughts give themselves a title, the surest sign first. */
const headings = [
  /<h[1-6][^>]*>([\s\S]*?)<\/h[1-6]>/i,
  /^[ \t]{0,3}#{1,6}[ \t]+(.+?)(?:[ \t]+#+)?[ \t]*$/m,
  /^([^\n]+)\n(?:=+|-+)[ \t]*$/m,
  /^[ \t]*(?:\*\*|__)(.+?)(?:\*\*|__)[ \t]*$/m,
];

const clean = (heading: string) =>
  heading
    .replace(/<[^>]*>/g, " ")
    .replace(/`([^`]*)`/g, "$1")
    .replace(/\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/[*_~]/g, "")
    .trim();

/** What a text of thoughts is about, if it says so in a heading. */
export function reasoningHeading(text: string): string | undefined {
  const lines = text.replace(/\r\n?/g, "\n");
  for (const form of headings) {
    const heading = clean(form.exec(lines)?.[1] ?? "");
    if (heading) return heading;
  }
  return undefined;
}
