/*
 * Plans by simulating ticks: in each one every square picks a neighbouring cell or stays, and the
 * picks are then applied together. planGreedy runs attempt up to ATTEMPTS times and takes the
 * first run that brings all squares home. The first run follows a fixed order of squares and
 * steps, while later ones shuffle both, so that a jam need not come again. The resulting paths
 * hold one cell per tick, waits included, and are therefore equally long.
 */
import { cellAt, columnOf, distance, GRID, NEI, type Placement, rowOf, shuffled } from "./grid";

const ATTEMPTS = 16;
const TICKS = 24;

const isInGrid = (x: number, y: number) => x >= 0 && x < GRID && y >= 0 && y < GRID;

/**
 * Where one square may go next, the best first: towards its target, and round an obstacle when it
 * is in line with it. A loose attempt takes any of them and may turn back.
 */
function stepCandidates(cell: number, to: number, previous: number, loose: boolean) {
  const [x, y] = [columnOf(cell), rowOf(cell)];
  const [dx, dy] = [columnOf(to) - x, rowOf(to) - y];
  if (dx === 0 && dy === 0) return [];

  const across: [number, number] = [x + Math.sign(dx), y];
  const along: [number, number] = [x, y + Math.sign(dy)];
  const cells = (points: [number, number][]) =>
    points
      .filter(([column, row]) => isInGrid(column, row))
      .map(([column, row]) => cellAt(column, row));
  if (dx !== 0 && dy !== 0) {
    // The longer distance goes first: from cell 0 to cell 9 it is one column and two rows, so 4
    // comes before 1.
    const direct = cells(Math.abs(dx) >= Math.abs(dy) ? [across, along] : [along, across]);
    return loose ? shuffled(direct) : direct;
  }
  const [direct, aside]: [[number, number], [number, number][]] =
    dx === 0
      ? [
          along,
          [
            [x - 1, y],
            [x + 1, y],
          ],
        ]
      : [
          across,
          [
            [x, y - 1],
            [x, y + 1],
          ],
        ];
  // In a strict attempt a sidestep back to the cell just left is dropped, or the square could
  // swing to and fro. From 5 towards 7, coming from 1, the candidates are 6 and 9.
  const sidesteps = cells(aside).filter((side) => loose || side !== previous);
  return loose ? shuffled([...cells([direct]), ...sidesteps]) : [...cells([direct]), ...sidesteps];
}

function attempt(from: Placement, to: Placement, loose: boolean): number[][] | undefined {
  const paths = from.map((cell) => [cell]);
  let cells = [...from];
  let previous = cells;
  const hasArrived = (square: number) => cells[square] === to[square];
  const squares = [...from.keys()];
  const rest = (square: number) => distance(cells[square] ?? 0, to[square] ?? 0);

  for (let tick = 0; tick < TICKS && !squares.every(hasArrived); tick++) {
    // The square with the longest way left picks first.
    const order = loose ? shuffled(squares) : squares.toSorted((a, b) => rest(b) - rest(a));
    const chosen: (number | undefined)[] = squares.map(() => undefined);
    const candidates = (square: number) =>
      stepCandidates(cells[square] ?? 0, to[square] ?? 0, previous[square] ?? 0, loose);

    // A square that has not picked yet counts as staying, so nobody can take its cell before it
    // decides. That keeps the fallback below, staying in place, free of collisions.
    const isBlocked = (square: number, cell: number) =>
      squares.some((other) => {
        if (other === square) return false;
        const next = chosen[other];
        if (next === undefined) return cell === cells[other];
        // The second half forbids two squares to trade places, which would make them pass through
        // each other.
        return cell === next || (cell === cells[other] && next === cells[square]);
      });
    for (const square of order) {
      chosen[square] = candidates(square).find((cell) => !isBlocked(square, cell)) ?? cells[square];
    }

    // Squares that are home make room for those that still wait.
    const isWaiting = (square: number) => chosen[square] === cells[square];
    for (const square of order) {
      if (!isWaiting(square) || hasArrived(square)) continue;
      for (const cell of candidates(square)) {
        const inTheWay = squares.find(
          (other) => cells[other] === cell && isWaiting(other) && hasArrived(other),
        );
        if (inTheWay === undefined) continue;
        // The cell must be one that nobody holds or enters after this tick. The waiting square
        // itself moves on a later tick at the earliest, and the displaced one has to find its way
        // home again.
        const free = shuffled(NEI[cell] ?? []).find(
          (next) => !chosen.includes(next) && next !== cells[square],
        );
        if (free === undefined) continue;
        chosen[inTheWay] = free;
        break;
      }
    }

    previous = cells;
    cells = cells.map((cell, square) => chosen[square] ?? cell);
    for (const [square, path] of paths.entries()) path.push(cells[square] ?? 0);
  }
  // Running out of ticks with a square still away counts as failure.
  return squares.every(hasArrived) ? paths : undefined;
}

/** Moves square by square where the search over all of them at once gives up. */
export function planGreedy(from: Placement, to: Placement): number[][] | undefined {
  for (let count = 0; count < ATTEMPTS; count++) {
    const paths = attempt(from, to, count > 0);
    if (paths) return paths;
  }
  return undefined;
}
