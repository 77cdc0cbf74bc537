// The texts in a Debian package.

/** Without these there is no window, no picture of a lecture, no sound of the computer, no update. */
const NEEDED = [
  'chromium | google-chrome-stable | microsoft-edge-stable',
  'ffmpeg',
  'libnotify-bin',
  'pkexec | policykit-1',
  'pulseaudio-utils',
  'xdg-utils',
];
/** Walls around the windows where the system has none, a sound server to record from, a place for keys. */
const RECOMMENDED = [
  'chromium-sandbox',
  'pipewire-pulse | pulseaudio',
  'gnome-keyring | kwalletmanager',
];

export function controlFile(name, { version, architecture, libraries, kilobytes, brand }) {
  return `Package: ${name}
Version: ${version}
Architecture: ${architecture}
Maintainer: ${brand.company} <${brand.email}>
Homepage: ${brand.website}
Section: sound
Priority: optional
Installed-Size: ${kilobytes}
Depends: ${[libraries, ...NEEDED].join(', ')}
Recommends: ${RECOMMENDED.join(', ')}
Description: records meetings and lectures and remembers them
 Transcribes recordings on your own computer, has a language model of your
 choice read them, and keeps a memory that can be searched, linked and studied.
 What you record stays in a folder of yours.
`;
}

/** Finds the program beside itself, also where the package was only unpacked. */
export function launcher(name) {
  return `#!/bin/sh
# What the user has set for other Node programs is not for this one.
unset NODE_OPTIONS NODE_PATH
self=$(readlink -f "$0")
program=\${self%/bin/*}/lib/${name}
exec "$program/node" "$program/dist/main/index.js" "$@"
`;
}

/** What is removed can't go on: it ends as when its window is closed, so that nothing is lost. */
export function removalScript(name) {
  return `#!/bin/sh
set -e
if [ "$1" = remove ]; then
  start-stop-daemon --stop --quiet --oknodo --exec /usr/lib/${name}/node --retry TERM/40/KILL/5
  # An installation that was broken off leaves files that belong to no package.
  find /usr/lib/${name} -name '*.dpkg-*' -delete
fi
`;
}

export function copyrightFile(name, { brand }) {
  return `${brand.copyright}, ${brand.website}

The program contains packages of others, under licenses of their own. Each lies beside its package in
/usr/lib/${name}/, those of the windows in dist/renderer/licenses.md, and that of Node.js in node.license.
`;
}

export function desktopEntry(name, { label, schemes }) {
  const types = ['application/x-brivana', ...schemes.map((scheme) => `x-scheme-handler/${scheme}`)];
  return `[Desktop Entry]
Type=Application
Name=${label}
GenericName=Meeting and lecture recorder
GenericName[nb]=Opptak av møter og forelesninger
Comment=Record, transcribe and remember meetings and lectures
Comment[nb]=Ta opp, transkriber og husk møter og forelesninger
Exec=${name} %U
Icon=${name}
StartupWMClass=${label}
Categories=Office;
MimeType=${types.join(';')};
`;
}

export function fileTypes(name) {
  return `<?xml version="1.0" encoding="UTF-8"?>
<mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
  <mime-type type="application/x-brivana">
    <comment>Brivana lesson</comment>
    <comment xml:lang="nb">Brivana-leksjon</comment>
    <sub-class-of type="application/zip"/>
    <icon name="${name}"/>
    <glob pattern="*.brivana"/>
  </mime-type>
</mime-info>
`;
}

/** What the system says when it asks for the password before an update. */
export function updateQuestion(name, { label }) {
  return `<?xml version="1.0" encoding="UTF-8"?>
<policyconfig>
  <action id="${name}.install-update">
    <message>Type your password to install the new version of ${label}</message>
    <message xml:lang="nb">Skriv passordet ditt for å installere den nye versjonen av ${label}</message>
    <icon_name>${name}</icon_name>
    <defaults>
      <allow_any>auth_admin</allow_any>
      <allow_inactive>auth_admin</allow_inactive>
      <allow_active>auth_admin</allow_active>
    </defaults>
    <annotate key="org.freedesktop.policykit.exec.path">/usr/lib/${name}/resources/linux-helper/install-update</annotate>
  </action>
</policyconfig>
`;
}
