import { For, Show } from "solid-js";
import { ScrollView } from "../../kit/scroll-view/scroll-view";
import type { ElectronicInvoice as Invoice } from "./read-invoice";
import "./electronic-invoice.css";

/** An invoice that is a file for programs, drawn as a paper. */
export const ElectronicInvoice = (props: { readonly invoice: Invoice }) => (
  <ScrollView>
    <article class="electronic-invoice" lang="fr">
      <h1>{props.invoice.title}</h1>
      <p>
        {props.invoice.date}
        <Show when={props.invoice.due}>{(due) => `, à régler au plus tard le ${due()}`}</Show>
      </p>
      <dl class="electronic-invoice-parties">
        <dt>De</dt>
        <dd>{props.invoice.seller}</dd>
        <dt>Pour</dt>
        <dd>{props.invoice.buyer}</dd>
      </dl>
      <table>
        <thead>
          <tr>
            <th>Désignation</th>
            <th>Quantité</th>
            <th>Prix HT</th>
            <th>TVA</th>
            <th>Total HT</th>
          </tr>
        </thead>
        <tbody>
          <For each={props.invoice.lines}>
            {(line) => (
              <tr>
                <td>{line.name}</td>
                <td>{line.quantity}</td>
                <td>{line.price}</td>
                <td>{line.rate && `${line.rate}\u00a0%`}</td>
                <td>{line.net}</td>
              </tr>
            )}
          </For>
        </tbody>
      </table>
      <dl class="electronic-invoice-totals">
        <For each={props.invoice.totals}>
          {([label, amount]) => (
            <>
              <dt>{label}</dt>
              <dd>{amount}</dd>
            </>
          )}
        </For>
      </dl>
    </article>
  </ScrollView>
);
