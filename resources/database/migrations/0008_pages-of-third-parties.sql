-- Their list is read page by page, by name.
CREATE INDEX ON third_party (name, id);
