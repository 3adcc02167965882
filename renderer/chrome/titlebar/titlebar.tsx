/*
 * Draws the strip at the top of the window: the menu, the sidebar buttons, the button for a new
 * session, and empty elements with known ids into which other screens portal their controls. Sizes
 * come from the system and the page zoom, and reach the stylesheet as inline styles and custom
 * properties. `followHistory` runs once during setup; it records each address the router shows and
 * registers the two commands that step over them.
 */
import { useIsRouting, useLocation, useNavigate, useParams } from "@solidjs/router";
import { createEffect, createSignal, onCleanup, onMount, Show, untrack } from "solid-js";
import { useCommand } from "../../foundation/commands/context";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { listen } from "../../foundation/window-events";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { TooltipKeybind } from "../../kit/tooltip/tooltip";
import { useLayout } from "../../state/layout/context";
import { DesktopMenu } from "../menu/desktop-menu";
import { channel } from "./channel";
import { applyPath, backPath, emptyHistory, forwardPath, type HistoryStep } from "./history";
import { titlebarMeasures } from "./measures";
import { titlebarPlaces } from "./places";
import "./titlebar.css";

const LEAST_SIDEBAR = 244;

/** The strip at the top of every window. Other screens put their controls into its places. */
export function Titlebar() {
  const { os, webviewZoom, listCompanies } = usePlatform();
  const layout = useLayout();
  const { t } = useLanguage();
  const command = useCommand();
  const params = useParams<{ dir?: string; id?: string }>();
  const location = useLocation();
  const navigate = useNavigate();
  followHistory();

  // Undefined until the first answer, which is not 0, so the sidebar buttons aren't hidden while
  // the list is still on its way. A failed count leaves the former number standing.
  const [companyCount, setCompanyCount] = createSignal<number>();
  const countCompanies = () =>
    listCompanies().then(
      ({ length }) => setCompanyCount(length),
      () => {},
    );
  onMount(countCompanies);
  onCleanup(listen("companies-changed", countCompanies));
  const isRouting = useIsRouting();
  // What changes while the window is on its way is only seen anew once it has arrived.
  const isFirstRun = () =>
    !isRouting() && companyCount() === 0 && location.pathname === "/" && !params.dir;

  const sidebar = () => layout.sidebar.opened();
  // An open sidebar counts for at least 244: a width of 200 gives 244, one of 300 stays 300, and a
  // closed one gives 0.
  const offset = () => (sidebar() ? Math.max(layout.sidebar.width(), LEAST_SIDEBAR) : 0);
  const measures = () => titlebarMeasures(os, webviewZoom());
  // Trailing slashes are allowed: "/x/session/" counts, while "/x/session/12" names a session and
  // doesn't.
  const isNewSession = () =>
    Boolean(params.dir) && !params.id && /\/session\/*$/.test(location.pathname);

  return (
    <header
      data-component="titlebar"
      data-sidebar={sidebar() ? "open" : "closed"}
      style={{
        "min-height": px(measures().minHeight),
        "padding-left": px(measures().left),
        "--titlebar-scale": measures().scale,
        "--titlebar-offset": `${offset()}px`,
      }}
    >
      <div data-slot="titlebar-main-ground" />
      <div data-slot="titlebar-body">
        <div data-slot="titlebar-left">
          <DesktopMenu />
          <Show when={!isFirstRun()}>
            <TolvoIconButton
              icon="panel-left"
              class="titlebar-narrow"
              aria-label={t("sidebar.menu.toggle")}
              aria-expanded={layout.mobileSidebar.opened()}
              onClick={layout.mobileSidebar.toggle}
            />
            <TooltipKeybind
              class="titlebar-wide"
              placement="bottom"
              title={t("command.sidebar.toggle")}
              keybind={command.keybind("sidebar.toggle")}
            >
              <TolvoIconButton
                icon="panel-left"
                aria-label={t("command.sidebar.toggle")}
                aria-pressed={sidebar()}
                aria-expanded={sidebar()}
                onClick={layout.sidebar.toggle}
              />
            </TooltipKeybind>
          </Show>
          <div data-slot="titlebar-cluster" class="titlebar-wide">
            <Show when={params.dir}>
              <TooltipKeybind
                placement="bottom"
                openDelay={2000}
                title={t("command.session.new")}
                keybind={command.keybind("session.new")}
              >
                <TolvoIconButton
                  icon="square-pen"
                  data-slot="titlebar-new-session"
                  aria-label={t("command.session.new")}
                  aria-current={isNewSession() ? "page" : undefined}
                  aria-hidden={sidebar()}
                  tabIndex={sidebar() ? -1 : undefined}
                  disabled={sidebar()}
                  onClick={() => navigate(`/${params.dir}/session`)}
                />
              </TooltipKeybind>
            </Show>
            <div data-slot="titlebar-cluster-rest" data-follows={params.dir && "true"}>
              <div id={titlebarPlaces.left} />
              <Show when={channel !== "prod"}>
                <span data-slot="titlebar-channel">{channel.toUpperCase()}</span>
              </Show>
            </div>
          </div>
        </div>
        <div data-slot="titlebar-main">
          <div id={titlebarPlaces.mainLeft} />
        </div>
        <div id={titlebarPlaces.center} />
        <div data-slot="titlebar-right">
          <div id={titlebarPlaces.right} />
          <Show when={measures().right}>{(room) => <div style={{ width: px(room()) }} />}</Show>
        </div>
      </div>
    </header>
  );
}

/**
 * Undefined leaves the property unset instead of writing "undefinedpx"; `titlebarMeasures` gives
 * no height or padding for systems other than macOS and Windows.
 */
const px = (size: number | undefined) => (size === undefined ? undefined : `${size}px`);

/** Keeps what the window showed, for the two commands that go back and forward over it. */
function followHistory() {
  const command = useCommand();
  const { t } = useLanguage();
  const location = useLocation();
  const navigate = useNavigate();
  // A plain variable, as nothing is drawn from it; the commands read its value at the moment they
  // are chosen.
  let history = emptyHistory;
  createEffect(() => {
    // Runs for the steps of `take` too: `action` is then set, so the arrival settles the step
    // instead of being pushed. Search and hash count, so "/a?x=1" is another entry than "/a".
    history = applyPath(history, location.pathname + location.search + location.hash);
  });
  function take(step: HistoryStep | undefined) {
    if (!step) return;
    // Has to come before `navigate`, so that the effect finds the awaited step. Were the address
    // seen first, going back from "/b" to "/a" would be pushed as a new visit, leaving "/", "/a",
    // "/b", "/a".
    history = step.history;
    navigate(step.to);
  }
  command.register(() =>
    (
      [
        ["common.goBack", "mod+[", backPath],
        ["common.goForward", "mod+]", forwardPath],
      ] as const
    ).map(([id, keybind, stepOf]) => ({
      id,
      title: t(id),
      category: t("command.category.view"),
      keybind,
      onSelect: () => take(untrack(() => stepOf(history))),
    })),
  );
}
