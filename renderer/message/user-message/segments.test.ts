import { expect, test } from "vitest";
import type { AgentPart, FilePart } from "../../../platform/agent-server/client";
import { highlightSegments } from "./segments";

const place = { id: "prt", messageID: "msg", sessionID: "ses" };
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
