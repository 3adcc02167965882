/*
 * Lists a message as a collapsible row and, once opened, shows it with its parts as formatted
 * JSON.
 */
import { createSignal, Show, Suspense } from "solid-js";
import { unwrap } from "solid-js/store";
import type { Message } from "../../../platform/agent-server/client";
import { useFileComponent } from "../../foundation/file-component";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { useData } from "../../message/data";

function RawMessageContent(props: { message: Message }) {
  const File = useFileComponent();
  const { store } = useData();
  const contents = () => {
    // unwrap reads the plain objects behind the store's proxies, so stringify doesn't subscribe to
    // every field. The text is thus a snapshot that doesn't follow parts still streaming in.
    const message = unwrap(props.message);
    return JSON.stringify({ message, parts: unwrap(store).part[message.id] ?? [] }, null, 2);
  };
  return (
    <File
      mode="text"
      file={{ name: `${props.message.role}-${props.message.id}.json`, contents: contents() }}
      overflow="wrap"
    />
  );
}

/** A message as the store holds it. */
export function RawMessage(props: { message: Message; time: (value: number) => string }) {
  // Mirrors the native state of the details element. The JSON is built only while the row is open,
  // which keeps a long conversation cheap to list, and Suspense confines any wait for the file
  // component to this row.
  const [isOpen, setOpen] = createSignal(false);
  return (
    <details data-component="raw-message" onToggle={(event) => setOpen(event.currentTarget.open)}>
      <summary>
        {props.message.role}
        <span data-slot="raw-message-id">{`• ${props.message.id}`}</span>
        <time>{props.time(props.message.time.created)}</time>
        <OutlineIcon name="chevrons-up-down" />
      </summary>
      <Show when={isOpen()}>
        <Suspense>
          <RawMessageContent message={props.message} />
        </Suspense>
      </Show>
    </details>
  );
}
