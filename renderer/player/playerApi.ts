/** What the player lets others on the page do with it; empty while no player is shown. */
export interface PlayerApi {
  getCurrentSec(): number;
  /** Goes there and plays. */
  seek(sec: number): void;
}
