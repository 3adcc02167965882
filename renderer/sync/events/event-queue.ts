import type { FolderPayload, ServerWidePayload } from "../../../platform/agent-server/client";

/** One event as screens and stores receive it; "global" stands for the whole server. */
export interface DeliveredEvent {
  readonly directory: string;
  readonly payload: FolderPayload | ServerWidePayload;
}

type Delta = Extract<FolderPayload, { type: "message.part.delta" }>;

const deltaKey = (directory: string, messageID: string, partID: string) =>
  `${directory}:${messageID}:${partID}`;

/** Events of which only the last one counts while they wait. */
function coalescingKey({ directory, payload }: DeliveredEvent): string | undefined {
  switch (payload.type) {
    case "session.status":
      return `session.status:${directory}:${payload.properties.sessionID}`;
    case "message.part.updated": {
      const { messageID, id } = payload.properties.part;
      return `message.part.updated:${deltaKey(directory, messageID, id)}`;
    }
    default:
      return undefined;
  }
}

/** Collects events between two deliveries, so that a burst touches the stores once. */
export function createEventQueue() {
  let waiting: (DeliveredEvent | undefined)[] = [];
  const positions = new Map<string, number>();
  /** Where the text that follows the last full update of a part waits. */
  const texts = new Map<string, number>();

  function addDelta(event: DeliveredEvent, payload: Delta) {
    const { messageID, partID, delta } = payload.properties;
    const key = deltaKey(event.directory, messageID, partID);
    const position = texts.get(key) ?? waiting.length;
    const earlier = waiting[position]?.payload;
    if (earlier?.type === payload.type) {
      const properties = { ...earlier.properties, delta: earlier.properties.delta + delta };
      waiting[position] = { ...event, payload: { ...payload, properties } };
    } else {
      texts.set(key, waiting.length);
      waiting.push(event);
    }
  }

  return {
    get size() {
      return waiting.length;
    },
    add(event: DeliveredEvent) {
      const { payload } = event;
      if (payload.type === "message.part.delta") {
        addDelta(event, payload);
        return;
      }
      const key = coalescingKey(event);
      const position = key === undefined ? undefined : positions.get(key);
      if (payload.type === "message.part.updated") {
        const { messageID, id } = payload.properties.part;
        const text = deltaKey(event.directory, messageID, id);
        const overtaken = texts.get(text);
        // The part takes the place of an earlier one and holds the text between them.
        if (position !== undefined && overtaken !== undefined) waiting[overtaken] = undefined;
        texts.delete(text);
      }
      if (position !== undefined) {
        waiting[position] = event;
        return;
      }
      if (key !== undefined) positions.set(key, waiting.length);
      waiting.push(event);
    },
    take(): DeliveredEvent[] {
      const events = waiting.filter((event) => event !== undefined);
      waiting = [];
      positions.clear();
      texts.clear();
      return events;
    },
  };
}
