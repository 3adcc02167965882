/*
 * Ties a company's folder to one database at a time. Connects queue up and run one after the
 * other; one that succeeds puts its books in `open`, from which the getters serve, or refuse while
 * it is empty. Beside that it keeps a work context for each session, which no reconnect touches.
 */
import { basename } from "node:path";
import { noBooksOpen } from "../records/refusals";
import { Database } from "./database";
import { openReadingRole, type ReadingRole } from "./reading-role";
import { Refusal } from "./refusal";

export type WorkContext =
  { readonly kind: "global" } | { readonly kind: "period"; readonly periodId: string };

interface Books {
  readonly address: string;
  readonly database: Database;
  readonly queries: ReadingRole;
}

/** The one company that this program serves: its folder, its database, its sessions. */
export class Company {
  private open: Books | undefined;
  /**
   * The end of the queue. It never rejects, so a failed attempt doesn't stop the next one.
   */
  private connecting: Promise<void> = Promise.resolve();
  /** What is being connected, and may never answer. */
  private opening: Pick<Books, "address" | "database"> | undefined;
  private readonly contexts = new Map<string | undefined, WorkContext>();

  constructor(readonly folder: string) {}

  get connected(): boolean {
    return this.open !== undefined;
  }

  get database(): Database {
    return this.books().database;
  }

  /** Queries of pages and of the agent, on a connection that can only read. */
  get queries(): ReadingRole {
    return this.books().queries;
  }

  /** A failure leaves the company without database, never with the former one. */
  connect(address: string): Promise<void> {
    // An attempt that hangs would hold up the queue: closing its database refuses those who wait
    // for a connection, and its turn ends. At the same address it goes on, and the next turn can
    // keep what it opened.
    if (this.opening && this.opening.address !== address) void this.opening.database.close();
    const turn = this.connecting.then(() => this.reconnect(address));
    this.connecting = turn.catch(() => undefined);
    return turn;
  }

  private async reconnect(address: string): Promise<void> {
    // The address comes again after a sleep or in the middle of work: running calls go on.
    const kept = this.open?.address === address && (await answers(this.open)) && this.open;
    // The former books go before the new ones are checked, also when the address is the same but
    // no longer answers.
    if (!kept) await this.disconnect();
    const database = kept ? kept.database : new Database(address);
    this.opening = { address, database };
    try {
      await this.checkOwner(database);
      this.open = kept || {
        address,
        database,
        queries: await openReadingRole(database, address),
      };
    } catch (error) {
      // Kept books are still in `open`, with a second connection to close; new ones never got
      // there.
      await (kept ? this.disconnect() : database.close());
      if (isWithoutSchema(error)) {
        throw new Refusal("La base de données de la société n’est pas encore prête.");
      }
      throw error;
    } finally {
      this.opening = undefined;
    }
  }

  /**
   * `open` is emptied before the wait, so that calls which come meanwhile are refused rather than
   * handed connections that are closing.
   */
  async disconnect(): Promise<void> {
    const books = this.open;
    this.open = undefined;
    await Promise.all([books?.database.close(), books?.queries.close()]);
  }

  workContext(session: string | undefined): WorkContext {
    return this.contexts.get(session) ?? { kind: "global" };
  }

  setWorkContext(session: string | undefined, context: WorkContext): void {
    this.contexts.set(session, context);
  }

  private books(): Books {
    if (this.open) return this.open;
    throw new Refusal(noBooksOpen, { retryable: true });
  }

  /**
   * Only a folder named with nine digits says whose books it wants; for others, such as `/books`,
   * nothing is compared. A `company` table without a row passes too.
   */
  private async checkOwner(database: Database): Promise<void> {
    const siren = basename(this.folder);
    if (!/^\d{9}$/.test(siren)) return;
    const owner = await database.read((tx) =>
      tx.first<{ siren: string }>("SELECT siren FROM company"),
    );
    if (owner && owner.siren !== siren) {
      throw new Refusal("Cette base de données appartient à une autre société");
    }
  }
}

async function answers({ database, queries }: Books): Promise<boolean> {
  try {
    await Promise.all([database.read((tx) => tx.all("SELECT 1")), queries.select("SELECT 1")]);
    return true;
  } catch {
    return false;
  }
}

/**
 * 42P01 is PostgreSQL's code for a table that doesn't exist.
 */
function isWithoutSchema(error: unknown): boolean {
  return error instanceof Error && "code" in error && error.code === "42P01";
}
