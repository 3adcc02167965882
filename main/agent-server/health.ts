/** The one user name of every local agent server. */
export const serverUsername = "ferrolin";

const timeLimit = 3_000;

export function basicAuthorization(password: string): string {
  return `Basic ${Buffer.from(`${serverUsername}:${password}`).toString("base64")}`;
}

/** One question to an agent server; true when it answers that it is well. */
export async function probeServerHealth(url: string, password?: string): Promise<boolean> {
  const headers = new Headers();
  if (password) headers.set("authorization", basicAuthorization(password));
  try {
    const signal = AbortSignal.timeout(timeLimit);
    const answer = await fetch(new URL("/global/health", url), { headers, signal });
    await answer.body?.cancel();
    return answer.ok;
  } catch {
    return false;
  }
}
