import type { DatabaseLink } from "../postgres/database-link";

const markers = ["/pieces/", "/fec/", "/exports/", "/views/", "/reports/"];

/** Files stored under an absolute address follow their company to its new working folder. */
export async function rewriteStorageUrls(link: DatabaseLink, workdir: string): Promise<void> {
  const file = await link
    .query<{ storage_url: string }>(
      "SELECT storage_url FROM source_file WHERE storage_url ~ '^(/|[A-Za-z]:)' LIMIT 1",
    )
    .catch(() => undefined);
  const base = file && baseOf(file.storage_url);
  if (!base || base === workdir) return;
  await link
    .query(
      `UPDATE source_file SET storage_url = $1 || substr(storage_url, $2)
       WHERE starts_with(storage_url, $3)`,
      [workdir, base.length + 1, `${base}/`],
    )
    .catch(() => undefined);
}

/** The working folder that an address was written for. */
function baseOf(address: string): string | undefined {
  const end = markers.map((marker) => address.indexOf(marker)).find((index) => index > 0);
  return end === undefined ? undefined : address.slice(0, end);
}
