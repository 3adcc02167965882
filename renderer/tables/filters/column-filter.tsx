/*
 * Draws the funnel of a column head and, in a popover, the controls that suit the type of the
 * column's config. The filter value belongs to the owner: the controls and the clear button only
 * call `onChange`, and the result comes back through the props. The one piece of state here is
 * whether the panel is open, shared by the funnel and the popover.
 */
import { createMemo, createSignal, createUniqueId, Match, Show, Switch } from "solid-js";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { AnchoredPopover } from "../../kit/popover/popover";
import { NumberFilterBody, SelectFilterBody, TextFilterBody } from "./bodies";
import { DateFilterBody } from "./date-body";
import {
  buildAutoOptions,
  type ColumnFilterConfig,
  type ColumnFilterValue,
  isFilterActive,
} from "./filters";
import "./column-filter.css";

interface TolvoColumnFilterProps {
  /** Of the column. */
  label: string;
  /**
   * Its type picks the body that is drawn. Nothing ties it to the type of `value`, so a body must
   * cope with a filter of another kind.
   */
  config: ColumnFilterConfig;
  value: ColumnFilterValue | undefined;
  /**
   * Null means no filter, while `value` says that with undefined; an owner who stores it has to
   * convert.
   */
  onChange: (value: ColumnFilterValue | null) => void;
  /** The cells of the column in all rows. Read only while the panel is open. */
  dataValues?: readonly unknown[] | undefined;
}

function Body(props: TolvoColumnFilterProps) {
  // Gives the config narrowed to one type, or null. `Match` uses the result both as its condition
  // and as what it hands to its child function, so `signs` or `options` can be read there without
  // another cast.
  const as = <Type extends ColumnFilterConfig["type"]>(type: Type) =>
    props.config.type === type
      ? (props.config as Extract<ColumnFilterConfig, { type: Type }>)
      : null;
  // A prop is a getter in Solid and may compute its list at each read; the memo reads it once per
  // change.
  const values = createMemo(() => props.dataValues ?? []);
  const common = {
    // A getter survives the spread into the bodies and keeps them reactive. A plain `value:
    // props.value` would be read once, and the controls would go on showing the first filter.
    get value() {
      return props.value;
    },
    onChange: (value: ColumnFilterValue | null) => props.onChange(value),
  };
  return (
    <Switch>
      <Match when={as("text")}>
        <TextFilterBody {...common} />
      </Match>
      <Match when={as("number")}>
        {(config) => (
          <NumberFilterBody {...common} signs={config().signs} inputMin={config().min} />
        )}
      </Match>
      <Match when={as("date")}>
        <DateFilterBody {...common} dataValues={values()} />
      </Match>
      <Match when={as("select")}>
        {(config) => <SelectFilterBody {...common} options={config().options} />}
      </Match>
      <Match when={as("select-auto")}>
        {(config) => (
          <SelectFilterBody {...common} options={buildAutoOptions(values(), config().format)} />
        )}
      </Match>
    </Switch>
  );
}

/** The funnel of a column head and the panel that it opens. */
export function TolvoColumnFilter(props: TolvoColumnFilterProps) {
  const [isOpen, setIsOpen] = createSignal(false);
  // A value may be present and still ask for nothing, such as a text of blanks; the funnel then
  // stays hollow and the clear button hidden.
  const isActive = () => isFilterActive(props.value);
  /** The panel is drawn elsewhere, but its clicks would still reach the column head, and sort. */
  const stop = (event: Event) => event.stopPropagation();
  // Set by `ref` when the button is created, which is why the popover gets a function and not the
  // element.
  let funnel: HTMLButtonElement | undefined;
  return (
    <>
      <button
        ref={funnel}
        id={createUniqueId()}
        type="button"
        class="tolvo-table-filter"
        title="Filtrer cette colonne"
        aria-label={`Filtrer cette colonne : ${props.label}`}
        aria-haspopup="dialog"
        aria-expanded={isOpen()}
        data-active={isActive() ? "true" : undefined}
        onClick={(event) => {
          // The funnel sits in the column head, so its own click has to be held back too.
          stop(event);
          setIsOpen((open) => !open);
        }}
      >
        <OutlineIcon name="funnel" fill={isActive() ? "currentColor" : "none"} />
      </button>
      <AnchoredPopover
        open={isOpen()}
        onOpenChange={setIsOpen}
        anchorRef={() => funnel}
        placement="bottom-start"
        class="tolvo-table-filter-popover"
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it only holds events back */}
        <div
          class="tolvo-table-filter-body"
          data-kind={props.config.type}
          onClick={stop}
          // By Tab one leaves the panel, which leads back to the funnel.
          onKeyDown={(event) => event.key !== "Tab" && stop(event)}
        >
          <Body {...props} />
          <Show when={isActive()}>
            <hr />
            <TolvoButton variant="primary" size="small" onClick={() => props.onChange(null)}>
              Effacer le filtre
            </TolvoButton>
          </Show>
        </div>
      </AnchoredPopover>
    </>
  );
}
