import pg from "pg";
import { ProvenClient } from "./proven-client";
import { readValues } from "./values";

/**
 * How long a connection is waited for, also while all are at work: large books on a slow machine take seconds. Where no
 * server is, connecting fails at once.
 */
const connectionLimit = 30_000;

/** The library's own pool, once it ends, leaves those who still wait for a connection until the limit. */
export class Connections {
  private readonly pool: pg.Pool;
  private readonly waiting = new Set<(error: Error) => void>();
  private readonly connecting = new Set<pg.Client>();
  private ended: Promise<void> | undefined;

  constructor(config: pg.PoolConfig) {
    const { connecting } = this;
    class Client extends ProvenClient {
      constructor(own?: string | pg.ClientConfig) {
        super(own);
        connecting.add(this);
        for (const end of ["connect", "end"]) this.once(end, () => connecting.delete(this));
      }
    }
    this.pool = new pg.Pool({
      Client,
      connectionTimeoutMillis: connectionLimit,
      idleTimeoutMillis: 60_000,
      max: 4,
      types: readValues,
      ...config,
    });
    // An idle connection that breaks is replaced by the next call.
    this.pool.on("error", () => undefined);
  }

  take(): Promise<pg.PoolClient> {
    return new Promise((resolve, reject) => {
      this.waiting.add(reject);
      this.pool.connect().then(
        (client) => {
          if (this.waiting.delete(reject)) resolve(client);
          else client.release();
        },
        (error) => {
          this.waiting.delete(reject);
          reject(error);
        },
      );
    });
  }

  /** Waits for those who have a connection, and for nobody else. */
  close(): Promise<void> {
    this.ended ??= this.pool.end();
    for (const refuse of this.waiting) refuse(new Error("The books were closed."));
    this.waiting.clear();
    for (const client of this.connecting) {
      (client as unknown as { connection: pg.Connection }).connection.stream.destroy();
    }
    return this.ended;
  }
}
