/*
 * Checks how a prompt is cut at its mentions, and how dropped files leave the words and are known
 * by name.
 */
import { expect, test } from "vitest";
import type { AgentPart, FilePart } from "../../../platform/agent-server/client";
import { droppedFiles } from "../../state/prompt/dropped-files";
import { highlightSegments } from "./segments";

const place = { id: "prt", messageID: "msg", sessionID: "ses" };
/**
 * The cut goes by `start` and `end`, counted in the whole prompt.
 */
const file = (start: number, end: number): FilePart => ({
  ...place,
  type: "file",
  mime: "text/plain",
  url: "file:///a.csv",
  source: { type: "file", path: "a.csv", text: { value: "", start, end } },
});
const agent = (start: number, end: number): AgentPart => ({
  ...place,
  type: "agent",
  name: "doc-annotator",
  source: { value: "", start, end },
});

test.each([
  [[file(5, 11)], [agent(17, 23)], ["Voir ", "@a.csv:file", " avec ", "@agent:agent"]],
  [[file(5, 11)], [agent(5, 23)], ["Voir ", "@a.csv:file", " avec @agent"]],
  [[], [], ["Voir @a.csv avec @agent"]],
])("mentions %# stand out, the first of two that overlap", (files, agents, expected) => {
  const segments = highlightSegments("Voir @a.csv avec @agent", files, agents);
  expect(segments.map(({ text, type }) => (type ? `${text}:${type}` : text))).toEqual(expected);
});

const folder = "/home/maelle/.chat-drops/1798016869833";
// An archive and the folder extracted from it give one name, the archive's. A mention without a
// path isn't one, and stays among the words.
test.each([
  [`[Fichier déposé : ${folder}-reçu été.pdf]\nRange-le`, "Range-le", ["reçu été.pdf"]],
  [`Range\n\n[Dossier déposé : C:\\a\\Mai]`, "Range", ["Mai"]],
  [`[Archive déposée : ${folder}-a.zip]\n[Dossier extrait : ${folder}-a-extrait]\n`, "", ["a.zip"]],
  ["[Fichier déposé : ]", "[Fichier déposé : ]", []],
])("files dropped on a prompt are known by their names (%#)", (text, words, names) => {
  // Empty segments are left out, so a prompt without words gives none.
  expect(highlightSegments(text, [], []).map((segment) => segment.text)).toEqual(
    words ? [words] : [],
  );
  expect(droppedFiles(text).map(({ name }) => name)).toEqual(names);
});
