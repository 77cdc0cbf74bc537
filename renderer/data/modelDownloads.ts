import { useEffect, useState } from 'react';
import type { ModelId } from '../../shared/settings';
import { invoke, subscribe } from './bridge';

/** How far a model is on its way. One that began elsewhere shows as well, as soon as it goes on. */
export type Download =
  | { state: 'none' | 'done' }
  /** `total` is 0 while nobody knows it. */
  | { state: 'running'; doneBytes: number; totalBytes: number; status?: string }
  | { state: 'failed'; error: string };

const NONE: Download = { state: 'none' };
const BEGUN: Download = { state: 'running', doneBytes: 0, totalBytes: 0 };

interface Progress {
  bytesDone?: number;
  bytesTotal?: number;
  status?: string;
  finished?: { ok: true } | { ok: false; error: string };
}

export function useSpeechModelDownload(id: ModelId): [Download, start: () => void] {
  const [download, setDownload] = useState(NONE);
  useEffect(() => {
    setDownload(broken.get(id) ?? NONE);
    return subscribe('whisper:modelDownloadProgress', ({ modelId, ...progress }) => {
      if (modelId === id) setDownload(downloadOf(progress));
    });
  }, [id]);
  const start = () => {
    followSpeechModels();
    setDownload(BEGUN);
    // What went wrong comes with the last progress as well.
    invoke('whisper:downloadModel', { id }).catch(() => {});
  };
  return [download, start];
}

/** Downloads that broke, for whoever was on another page then. */
const broken = new Map<ModelId, Download>();
let followsSpeechModels = false;

function followSpeechModels(): void {
  if (followsSpeechModels) return;
  followsSpeechModels = true;
  subscribe('whisper:modelDownloadProgress', ({ modelId, ...progress }) => {
    const download = downloadOf(progress);
    if (download.state === 'failed') broken.set(modelId, download);
    else broken.delete(modelId);
  });
}

/** Has the local model server fetch a language model. */
export function useLanguageModelDownload(
  name: string,
  url?: string,
): [Download, start: () => void] {
  const [download, setDownload] = useState(NONE);
  useEffect(() => {
    setDownload(NONE);
    return subscribe('llm:ollamaPullProgress', (progress) => {
      if (progress.name === name) setDownload(downloadOf(progress));
    });
  }, [name]);
  const start = () => {
    setDownload(BEGUN);
    invoke('llm:ollamaPull', { name, url }).catch(() => {});
  };
  return [download, start];
}

function downloadOf({ bytesDone = 0, bytesTotal = 0, status, finished }: Progress): Download {
  if (finished) return finished.ok ? { state: 'done' } : { state: 'failed', error: finished.error };
  return { state: 'running', doneBytes: bytesDone, totalBytes: bytesTotal, status };
}
