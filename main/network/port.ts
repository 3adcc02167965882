import { createServer } from "node:net";
import { StartError } from "../../platform/shell/start-error";

/** The port of the local agent server: the one asked for, else any that is free. */
export async function choosePort(wanted = process.env.FERROLIN_PORT): Promise<number> {
  // Leading digits are enough: "8080 " gives 8080. "abc" gives NaN, which is passed on as 0, so
  // the system picks the port.
  const port = Number.parseInt(wanted ?? "", 10);
  try {
    return await listenOnce(Number.isNaN(port) ? 0 : port);
  } catch {
    throw new StartError(
      Number.isNaN(port)
        ? "Tolvo ne peut pas démarrer\u00a0: aucun port réseau n’est libre sur cette machine."
        : `Tolvo ne peut pas démarrer\u00a0: le port ${port}, demandé par FERROLIN_PORT, n’est pas disponible.`,
    );
  }
}

function listenOnce(port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer();
    server.on("error", reject);
    // For 70000 listen throws at once instead of emitting an error; thrown inside the executor,
    // that rejects the promise too.
    server.listen(port, "127.0.0.1", () => {
      const address = server.address();
      server.close(() => {
        if (typeof address === "object" && address) resolve(address.port);
        else reject(new Error("Failed to get port"));
      });
    });
  });
}
