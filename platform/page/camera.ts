import { openFrameTrack } from './frameTrack';

// The browser gives a hidden window no camera. So a visible one opens it instead and hands over each
// picture when it is asked for the next: nothing piles up while one of the two is busy.

type Request = { open: MediaTrackConstraints } | { next: string } | { close: true };
type Answer = { lender: string } | { picture: Picture } | { fault: string } | { ended: true };

interface Picture extends VideoFrameBufferInit {
  /** As plain bytes a picture would take three times as long to cross. */
  bytes: Blob;
}

/** What goes over the channel: `loan` tells the camera streams apart, `turn` a late answer. */
type Message = { loan: string; turn: number } & ({ request: Request } | { answer: Answer });

interface Loan {
  /** Null while it is being opened. */
  camera: { track: MediaStreamTrack; pictures: ReadableStreamDefaultReader<VideoFrame> } | null;
  /** Gives the camera back when nobody asks any more. */
  timer?: ReturnType<typeof setTimeout>;
}

const CHANNEL = 'orbelo-camera';
const PATIENCE_MS = 1000;
/** After which the other window must have crashed. */
const UNASKED_MS = 10_000;
/** A device may take seconds to start. */
const OPENING_MS = 15_000;

/** Opens a camera from a hidden window. Its track ends, with the usual event, when the camera goes away. */
export async function openCameraStream(camera: MediaTrackConstraints): Promise<MediaStream> {
  const loan = crypto.randomUUID();
  const channel = new BroadcastChannel(CHANNEL);
  let turn = 0;
  let lender: string;
  try {
    lender = await open();
  } catch (error) {
    leave();
    throw error;
  }
  const { track, send: showFrame, end } = openFrameTrack();
  // Once the caller listens: a recorder counts its time from the first picture that it gets.
  setTimeout(() => void handOver().finally(leave));
  return new MediaStream([track]);

  async function handOver(): Promise<void> {
    const askNext = () => ask({ next: lender }, PATIENCE_MS).catch(() => null);
    let next = askNext();
    for (;;) {
      const answer = await next;
      if (track.readyState !== 'live') return;
      if (answer && 'picture' in answer) {
        next = askNext(); // crosses while this one is read
        await show(answer.picture).catch(() => {}); // went away with the window that took it
        continue;
      }
      if (answer && 'fault' in answer) console.warn(`[camera] ${answer.fault}`);
      // Without an answer the window that lends has probably loaded again.
      const found = answer ? null : await open().catch(() => null);
      if (track.readyState !== 'live') return;
      if (!found) {
        end();
        return;
      }
      lender = found;
      next = askNext();
    }
  }

  async function show({ bytes, ...layout }: Picture): Promise<void> {
    const timestamp = performance.now() * 1000;
    showFrame(new VideoFrame(await bytes.arrayBuffer(), { ...layout, timestamp }));
  }

  async function open(): Promise<string> {
    const request = { open: camera };
    const asked = ask(request, OPENING_MS);
    // Again and again, for a window that is only just loading.
    const repeat = setInterval(() => send(request), PATIENCE_MS);
    const answer = await asked.finally(() => clearInterval(repeat));
    if ('lender' in answer) return answer.lender;
    throw new Error('fault' in answer ? answer.fault : 'the camera has gone');
  }

  function ask(request: Request, patienceMs: number): Promise<Answer> {
    turn += 1;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('no window can open a camera')), patienceMs);
      channel.onmessage = ({ data }: MessageEvent<Message>) => {
        if (data.loan !== loan || data.turn !== turn || !('answer' in data)) return;
        clearTimeout(timer);
        resolve(data.answer);
      };
      send(request);
    });
  }

  function send(request: Request): void {
    channel.postMessage({ loan, turn, request } satisfies Message);
  }

  function leave(): void {
    send({ close: true });
    channel.close();
  }
}

/** Lets hidden windows use this one's cameras. */
export function lendCameras(): void {
  const lender = crypto.randomUUID();
  const channel = new BroadcastChannel(CHANNEL);
  const loans = new Map<string, Loan>();

  channel.onmessage = async ({ data }: MessageEvent<Message>) => {
    if (!('request' in data)) return;
    const { loan, turn, request } = data;
    // Some failures have no more than a name, such as that of a camera that isn't there.
    const answer = await serve(loan, request).catch(({ message, name }) => ({
      fault: String(message || name),
    }));
    if (answer) channel.postMessage({ loan, turn, answer } satisfies Message);
  };

  async function serve(loan: string, request: Request): Promise<Answer | null> {
    // Another window lends it, or the loan is over.
    if ('close' in request || ('next' in request && request.next !== lender)) {
      giveBack(loan);
      return null;
    }
    const lent = loans.get(loan);
    if ('open' in request) {
      if (!lent) return open(loan, request.open);
      return lent.camera && { lender }; // the answer came too late, or is still to come
    }
    if (!lent?.camera) return null;
    stayOpen(loan, lent);
    const { value: frame } = await lent.camera.pictures.read();
    return frame ? { picture: await copy(frame) } : { ended: true };
  }

  async function open(loan: string, constraints: MediaTrackConstraints): Promise<Answer | null> {
    const lent: Loan = { camera: null };
    loans.set(loan, lent);
    let stream: MediaStream;
    try {
      stream = await navigator.mediaDevices.getUserMedia({ video: constraints });
    } catch (error) {
      if (loans.get(loan) === lent) loans.delete(loan);
      // This window is a hidden one itself: another one answers.
      if (error instanceof DOMException && error.name === 'NotSupportedError') return null;
      throw error;
    }
    const track = stream.getVideoTracks()[0]!;
    if (loans.get(loan) !== lent) {
      track.stop(); // nobody waits for it any more
      return null;
    }
    lent.camera = {
      track,
      pictures: new MediaStreamTrackProcessor({ track }).readable.getReader(),
    };
    stayOpen(loan, lent);
    return { lender };
  }

  function stayOpen(loan: string, lent: Loan): void {
    clearTimeout(lent.timer);
    lent.timer = setTimeout(() => giveBack(loan), UNASKED_MS);
  }

  function giveBack(loan: string): void {
    const lent = loans.get(loan);
    loans.delete(loan);
    clearTimeout(lent?.timer);
    lent?.camera?.track.stop();
  }
}

async function copy(frame: VideoFrame): Promise<Picture> {
  // A picture that lies on the graphics card has no format until it is changed into one.
  const change = frame.format ? {} : ({ format: 'RGBX' } as const);
  const format = frame.format ?? 'RGBX';
  const { width: codedWidth, height: codedHeight } = frame.visibleRect!;
  const { timestamp } = frame;
  const bytes = new ArrayBuffer(frame.allocationSize(change));
  try {
    const layout = await frame.copyTo(bytes, change);
    return { bytes: new Blob([bytes]), format, layout, codedWidth, codedHeight, timestamp };
  } finally {
    frame.close(); // a camera has only a few to fill
  }
}
