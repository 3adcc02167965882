import pg from "pg";

const refusal = "Ce serveur ne connaît pas le mot de passe des livres.";

/**
 * Speaks only with a server that proves to know the password, and never sends it: once the company's
 * database has ended, any program of the machine may listen in its place.
 */
export class ProvenClient extends pg.Client {
  constructor(config?: string | pg.ClientConfig) {
    super(config);
    const { connection } = this as unknown as { connection: pg.Connection };
    let proven = false;
    const refuse = () => {
      // What the stranger has already said besides counts no more.
      connection.removeAllListeners("readyForQuery");
      connection.emit("error", new Error(refusal));
      connection.stream.destroy();
    };
    connection.once("authenticationCleartextPassword", refuse);
    connection.once("authenticationMD5Password", refuse);
    connection.once("authenticationSASLFinal", () => {
      proven = true;
    });
    connection.once("authenticationOk", () => {
      if (!proven) refuse();
    });
  }
}
