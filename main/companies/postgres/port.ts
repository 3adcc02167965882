import { createServer } from "node:net";

export interface PortRange {
  readonly first: number;
  readonly last: number;
}

/** Whether a server can listen on the port of this machine, under both of its addresses. */
async function isFree(port: number): Promise<boolean> {
  return (await canListen(port, "127.0.0.1")) && (await canListen(port, "::1"));
}

function canListen(port: number, host: string): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer();
    // A machine without IPv6 has nobody there either.
    server.once("error", (error: NodeJS.ErrnoException) =>
      resolve(error.code === "EADDRNOTAVAIL" || error.code === "EAFNOSUPPORT"),
    );
    server.listen({ port, host, exclusive: true }, () => server.close(() => resolve(true)));
  });
}

export async function findFreePort({ first, last }: PortRange, from = first): Promise<number> {
  for (let port = from; port <= last; port += 1) {
    if (await isFree(port)) return port;
  }
  throw new Error(`Aucun port PostgreSQL disponible entre ${first} et ${last}`);
}
