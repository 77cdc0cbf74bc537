import { expect, test } from 'vitest';
import type { CaptureSource } from '../../../shared/contracts/recording';
import { meetingTitleFromWindow, meetingWindowScore, pickMeetingWindow } from './meetingWindows';

test.each([
  ['Weekly sync | Microsoft Teams', 2, 'Weekly sync'],
  ['(3) Weekly sync | Microsoft Teams', 2, 'Weekly sync'],
  ['Zoom review | Microsoft Teams', 2, 'Zoom review'],
  ['Kalender | Microsoft Teams', 1, null],
  ['Microsoft Teams', 1, null],
  ['Zoom Meeting', 2, null],
  ['Zoom Workplace', 1, null],
  ['Meet - abc-defg-hij - Google Chrome', 2, null],
  ['Sprint review - Google Meet - Google Chrome', 2, 'Sprint review'],
  ['Google Meet', 2, null],
  ['Planning — Google Meet — Google Chrome', 0, null],
  ['Team standup - Webex', 1, 'Team standup'],
  ['Team standup - Webex Meetings', 2, 'Team standup'],
  ['Cisco Webex Meetings', 2, null],
  ['Huddle: #design | Slack', 2, 'Huddle #design'],
  ['FaceTime', 2, null],
  ['Discord', 1, null],
  ['Notes - Google Chrome', 0, null],
  [`${'ab '.repeat(43)} | Microsoft Teams`, 2, `${'ab '.repeat(39)}ab…`],
])('the window "%s" has score %i and gives the title %s', (name, score, title) => {
  expect([meetingWindowScore(name), meetingTitleFromWindow(name)]).toEqual([score, title]);
});

test('one running call is picked, of several the user chooses', () => {
  const window = (name: string, kind: CaptureSource['kind'] = 'window') => ({
    id: name,
    name,
    kind,
    thumbnailDataUrl: '',
  });
  const chat = window('Chat | Microsoft Teams');
  const sync = window('Sync | Microsoft Teams');
  const zoom = window('Zoom Meeting');
  const screen = window('Zoom Meeting', 'screen');
  expect(pickMeetingWindow([screen, chat, sync])).toEqual({ best: sync, candidates: [sync, chat] });
  expect(pickMeetingWindow([chat, sync, zoom])).toEqual({
    best: null,
    candidates: [sync, zoom, chat],
  });
});
