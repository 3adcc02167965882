import { createMemo, For, Show } from "solid-js";
import type { Todo } from "../../../platform/agent-server/client";
import { useLanguage } from "../../foundation/language/context";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { useSessionLayout } from "../../state/layout/current-session";
import { DockHead } from "./dock-head";
import "./docks.css";
import "./todo-dock.css";

/** The task to tell when there is room for one. */
const currentTodo = (todos: readonly Todo[]) =>
  todos.find(({ status }) => status === "in_progress") ??
  todos.find(({ status }) => status === "pending") ??
  todos.findLast(({ status }) => status === "completed") ??
  todos[0];

/** What the agent plans and has done, while it works on it. */
export function SessionTodoDock(props: { todos: readonly Todo[]; isOpen: boolean }) {
  const { t } = useLanguage();
  const { todoCollapsed } = useSessionLayout().view();
  // The last list stays while it slides away.
  const todos = createMemo<readonly Todo[]>((last) => (props.isOpen ? props.todos : last), []);
  // With one task completed, one in progress and one pending, the head tells 1 of 3 and previews
  // the one in progress.
  const done = () => todos().filter(({ status }) => status === "completed").length;

  // What is closed or folded stays in the document, so inert is needed to keep the focus and
  // clicks out of it. An empty data-open sets the attribute, undefined removes it.
  return (
    <div data-component="todo-dock" data-open={props.isOpen ? "" : undefined} inert={!props.isOpen}>
      <div>
        <section class="dock-sheet">
          <DockHead
            label={t("session.todo.progress", { done: done(), total: todos().length })}
            preview={currentTodo(todos())?.content}
            isFolded={todoCollapsed.get()}
            action={t(todoCollapsed.get() ? "session.todo.expand" : "session.todo.collapse")}
            onToggle={() => todoCollapsed.set(!todoCollapsed.get())}
          />
          <div data-slot="todo-list" data-open={todoCollapsed.get() ? undefined : ""}>
            <ul class="tolvo-scroll-fade" inert={todoCollapsed.get()}>
              <For each={todos()}>
                {(todo) => (
                  <li data-status={todo.status}>
                    <span data-slot="todo-mark">
                      <Show when={todo.status === "completed"}>
                        <OutlineIcon name="check" />
                      </Show>
                    </span>
                    {todo.content}
                  </li>
                )}
              </For>
            </ul>
          </div>
        </section>
      </div>
    </div>
  );
}
