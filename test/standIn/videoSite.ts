import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface VideoSite {
  /** Language and kind ("asr": a machine has listened) of each caption track. */
  tracks: { languageCode: string; kind?: 'asr' }[];
  stop(): void;
}

/**
 * Stands in for the video site, at the address that Orbelo then asks. Its first app is told that it
 * can't play the video, and every caption begins with the track's language.
 */
export async function startVideoSite(): Promise<VideoSite> {
  const site: VideoSite = {
    tracks: [
      { languageCode: 'en', kind: 'asr' },
      { languageCode: 'en-GB' },
      { languageCode: 'nb-NO' },
      { languageCode: 'nb', kind: 'asr' },
    ],
    stop: () => {
      server.close();
      server.closeAllConnections();
    },
  };
  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url!, url);
    if (pathname === '/captions' && searchParams.get('fmt') === 'json3') {
      return void response.end(captions(searchParams.get('lang')!));
    }
    let body = '';
    for await (const part of request.setEncoding('utf8')) body += part;
    const isPlayable = JSON.parse(body).context.client.clientName === 'IOS';
    const captionTracks = site.tracks.map((track) => ({
      ...track,
      baseUrl: `${url}/captions?lang=${track.languageCode.split('-')[0]}`,
    }));
    response.end(
      JSON.stringify({
        playabilityStatus: { status: isPlayable ? 'OK' : 'LOGIN_REQUIRED' },
        captions: { playerCaptionsTracklistRenderer: { captionTracks } },
        videoDetails: { title: 'Boats', lengthSeconds: '62' },
      }),
    );
  });
  await new Promise<void>((resolve) => {
    server.listen(0, '127.0.0.1', resolve);
  });
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  process.env.ORBELO_VIDEO_SITE = url;
  return site;
}

function captions(language: string): string {
  return JSON.stringify({
    events: [
      null,
      { tStartMs: 0, dDurationMs: 9000 },
      {
        tStartMs: 1000,
        dDurationMs: 1000,
        segs: [{ utf8: `${language}: Hei &amp; ` }, { utf8: 'hå' }],
      },
      { tStartMs: 2000, segs: [{ utf8: '\n' }] },
      { tStartMs: 3000, segs: [{ utf8: '&#1114112; igjen' }] },
      { tStartMs: 60_000, dDurationMs: 1200, segs: [{ utf8: 'Slutt' }] },
    ],
  });
}
