/**
 * Each entry brings the database from the version before to its own. Records are kept as JSON;
 * a column of its own has only what is searched or sorted by.
 */
export const migrations: readonly string[] = [
  `CREATE TABLE project (
     id TEXT PRIMARY KEY,
     record TEXT NOT NULL
   );
   CREATE TABLE session (
     id TEXT PRIMARY KEY,
     project TEXT NOT NULL,
     parent TEXT,
     updated INTEGER NOT NULL,
     archived INTEGER NOT NULL,
     record TEXT NOT NULL
   );
   CREATE INDEX session_latest ON session (project, archived, updated);
   CREATE INDEX session_children ON session (parent);
   CREATE TABLE message (
     session TEXT NOT NULL,
     id TEXT NOT NULL,
     sequence INTEGER NOT NULL,
     open INTEGER NOT NULL,
     record TEXT NOT NULL,
     PRIMARY KEY (session, id),
     UNIQUE (session, sequence)
   );
   CREATE INDEX message_open ON message (session) WHERE open;
   CREATE TABLE part (
     session TEXT NOT NULL,
     id TEXT NOT NULL,
     message TEXT NOT NULL,
     sequence INTEGER NOT NULL,
     open INTEGER NOT NULL,
     record TEXT NOT NULL,
     PRIMARY KEY (session, id),
     UNIQUE (session, message, sequence)
   );
   CREATE INDEX part_open ON part (session) WHERE open;
   CREATE TABLE todo (
     session TEXT PRIMARY KEY,
     record TEXT NOT NULL
   );`,
];
