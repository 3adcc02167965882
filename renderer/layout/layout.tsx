/*
 * Draws the window's frame around the routed screen: title bar, company navigation, sidebar, main
 * pane, loading covers and toasts. AppLayout supplies the shell context, from which Frame starts
 * the window-wide notices and listeners and derives what to show. Without a company the sidebar
 * goes away; in a narrow window the same panel moves into a drawer.
 */
import { createEffect, createSignal, onCleanup, type ParentProps, Show } from "solid-js";
import { Titlebar } from "../chrome/titlebar/titlebar";
import { useLanguage } from "../foundation/language/context";
import { setNavigate } from "../foundation/platform/notify";
import { useDialog } from "../kit/dialog/stack";
import { firstFocusable } from "../kit/focusable";
import { ResizeHandle } from "../kit/resize-handle/resize-handle";
import { Toast } from "../kit/toast/toast";
import { useLayout } from "../state/layout/context";
import { alertAgentRequests } from "./alerts/agent-requests";
import { offerBetaWelcome } from "./beta-welcome/offer";
import { registerLayoutCommands } from "./commands";
import { TolvoCompanyNav } from "./companies/company-nav";
import { leadEarlyFiles } from "./companies/early-files";
import { tellInvoicesBack } from "./companies/invoices-back";
import { tellLongChanges } from "./companies/long-changes";
import { tellLostBooks } from "./companies/lost-books";
import { createLayoutDialogs } from "./dialogs";
import { TolvoFullscreenLoadingState } from "./loading-state/loading-state";
import { keepLostFocus } from "./lost-focus";
import { followDeepLinks } from "./navigation/follow-links";
import { rememberRoutes } from "./navigation/route-memory";
import { ShellProvider, useShell } from "./shell";
import { SidebarPanel } from "./sidebar/panel";
import { createSpaceHint } from "./space-hint";
import { TolvoUpdateNav } from "./updates/update-nav";
import { WIDE_WINDOW } from "./wide-window";
import "./layout.css";

/**
 * In pixels: the floor for the drawn width and for the resize handle alike.
 */
const LEAST_SIDEBAR = 244;
/** The frame of every window, around whatever the route shows. */
export function AppLayout(props: ParentProps) {
  return (
    <ShellProvider>
      <Frame>{props.children}</Frame>
    </ShellProvider>
  );
}

function Frame(props: ParentProps) {
  const { store, place, navigation, companies, scope } = useShell();
  const layout = useLayout();
  const dialog = useDialog();

  // These calls belong in the component's body, where the effects and cleanups that they register
  // are owned by Frame and end with it.
  setNavigate(navigation.navigate);
  followDeepLinks(scope, navigation);
  registerLayoutCommands(createLayoutDialogs());
  alertAgentRequests(place, navigation, companies);
  rememberRoutes(store, place, navigation);
  offerBetaWelcome(scope);
  tellLostBooks(scope);
  tellInvoicesBack();
  tellLongChanges();
  leadEarlyFiles(scope);

  // An active value of undefined, as after a failed listing, doesn't count: only null says that
  // there is no company. The list must be empty as well, so the sidebar stays while there is still
  // a company to choose.
  const isWithoutCompany = () =>
    scope.resolved() &&
    !scope.switching() &&
    scope.active() === null &&
    companies.list().length === 0;
  // Raises the width for drawing only: a stored 200 is drawn as 244, and the stored value stays as
  // it is.
  const side = () => Math.max(layout.sidebar.width(), LEAST_SIDEBAR);
  // The address counts too, so a route is expected even before the scope has chosen its company.
  const isRouteExpected = () => Boolean(place.params.dir) || Boolean(scope.active());
  const showsSpaceHint = createSpaceHint(scope, isRouteExpected);

  // Closes both forms of the sidebar; nothing in this effect opens them again when a company
  // comes.
  createEffect(() => {
    if (!isWithoutCompany()) return;
    layout.sidebar.close();
    layout.mobileSidebar.hide();
  });

  // A signal, so that the narrow layout and the handle's upper limit follow the window: at 1000
  // pixels the limit is 364.
  const [width, setWidth] = createSignal(window.innerWidth);
  const onResize = () => setWidth(window.innerWidth);
  window.addEventListener("resize", onResize);
  onCleanup(() => window.removeEventListener("resize", onResize));
  const isNarrow = () => width() < WIDE_WINDOW;

  // Only the work area turns inert during a switch. The title bar, the company navigation and the
  // toasts lie outside it and stay within reach.
  return (
    <div
      ref={keepLostFocus}
      data-component="app-layout"
      style={{ "--side": `${side()}px` }}
      data-sidebar={isWithoutCompany() ? "none" : layout.sidebar.opened() ? "open" : "closed"}
    >
      <Titlebar />
      <TolvoUpdateNav />
      <TolvoCompanyNav />
      {/* The overlay stops the pointer only: what is typed would go to the company that is left. */}
      <div data-slot="app-work" inert={scope.switching()}>
        <Show when={!isWithoutCompany()}>
          <Sidebar isNarrow={isNarrow()} />
          <Show when={layout.sidebar.opened()}>
            <div data-slot="app-sidebar-edge">
              <ResizeHandle
                direction="horizontal"
                size={side()}
                min={LEAST_SIDEBAR}
                max={width() * 0.3 + 64}
                onResize={layout.sidebar.resize}
              />
            </div>
          </Show>
        </Show>
        <main data-slot="app-main" inert={isNarrow() && layout.mobileSidebar.opened()}>
          {props.children}
        </main>
      </div>
      <Show when={showsSpaceHint()}>
        <TolvoFullscreenLoadingState label="Chargement de l'espace..." nonBlocking />
      </Show>
      <Show when={scope.isLoading()}>
        <TolvoFullscreenLoadingState label="Chargement de la base..." />
      </Show>
      <Toast.Region data-beside-dialog={dialog.active ? "" : undefined} />
    </div>
  );
}

function Sidebar(props: { isNarrow: boolean }) {
  const layout = useLayout();
  const { t } = useLanguage();
  // Made once: what the user opened in it stays open when the window changes its width.
  const panel = <SidebarPanel />;
  // One element can't stand in two places, so the panel must be in just one branch at a time; Show
  // moves it between them.
  return (
    <Show
      when={props.isNarrow}
      fallback={
        <nav
          data-component="sidebar-nav-desktop"
          class="app-shell-sidebar"
          aria-label={t("sidebar.nav.projectsAndSessions")}
          // Kept while it is closed, so that it opens as it was left.
          inert={!layout.sidebar.opened()}
        >
          {panel}
        </nav>
      }
    >
      <Drawer>{panel}</Drawer>
    </Show>
  );
}

/** The sidebar of narrow windows lies over what they show, which gets no keys meanwhile. */
function Drawer(props: ParentProps) {
  const { mobileSidebar } = useLayout();
  const { t } = useLanguage();
  let nav: HTMLElement | undefined;
  // Each opening sets up the focus and the Escape key, and closing undoes both through the
  // cleanups.
  createEffect(() => {
    if (!mobileSidebar.opened()) return;
    // Must be read before the focus moves, or it would name an element of the drawer itself.
    const opener = document.activeElement;
    firstFocusable(nav)?.focus({ preventScroll: true });
    onCleanup(() => {
      // Focus that has already gone elsewhere is left there; only focus still inside the drawer
      // returns to the opener.
      const isInside = nav?.contains(document.activeElement);
      if (isInside && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    });
    const onKeyDown = (event: KeyboardEvent) => {
      // An Escape that something else has already handled must not close the drawer as well.
      if (event.key !== "Escape" || event.defaultPrevented) return;
      // Hiding comes first: the main pane is inert while the drawer is open, and an opener inside
      // it could not take the focus.
      mobileSidebar.hide();
      if (opener instanceof HTMLElement) opener.focus();
    };
    window.addEventListener("keydown", onKeyDown);
    onCleanup(() => window.removeEventListener("keydown", onKeyDown));
  });
  // The drawer stays in the document when closed, merely inert, so its panel keeps its state while
  // Tab passes it by.
  return (
    <div data-slot="app-drawer" data-open={mobileSidebar.opened() ? "" : undefined}>
      <button
        type="button"
        data-slot="app-drawer-ground"
        tabIndex={-1}
        aria-label={t("common.close")}
        onClick={mobileSidebar.hide}
      />
      <nav
        ref={nav}
        data-component="sidebar-nav-mobile"
        aria-label={t("sidebar.nav.projectsAndSessions")}
        inert={!mobileSidebar.opened()}
      >
        {props.children}
      </nav>
    </div>
  );
}
