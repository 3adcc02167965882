/** What a schema says of itself as a new database has it, which a dump then need not tell. */
export const unmarkSchema = "COMMENT ON SCHEMA public IS 'standard public schema'";

/**
 * Books that came from a backup say so until somebody has looked for the invoices that were sent
 * since, and that they lack.
 */
export const markRestored = "COMMENT ON SCHEMA public IS 'restored'";
export const isRestored =
  "SELECT obj_description('public'::regnamespace) = 'restored' AS is_restored";
