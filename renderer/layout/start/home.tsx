import { Wordmark } from "../../kit/marks/marks";
import "./home.css";

export default function Home() {
  return (
    <main data-component="home" lang="fr">
      <Wordmark class="home-wordmark" />
      <p>La comptabilité de votre société, tenue avec vous.</p>
    </main>
  );
}
