'use strict';
// Lays out what the booth says in #data: its events, the photos of one, or those of one guest's session.
(() => {
    const album = JSON.parse(document.getElementById('data').textContent);
    const page = document.querySelector('main');
    const loader = new PictureLoader(4);
    const twoDigits = number => String(number).padStart(2, '0');

    function addresses(session, [kind, name, version]) {
        const path = `${session}/${kind}/${encodeURIComponent(name)}`;
        return {file: album.files + path, thumbnail: album.thumbnails && `${album.thumbnails}${path}?v=${version}`};
    }

    function showEvents() {
        const list = page.appendChild(document.createElement('div'));
        list.className = 'events';
        for (const event of album.events) {
            const card = list.appendChild(copyOf('event'));
            card.href = event.address;
            card.querySelector('h2').textContent = '📷 ' + (event.name || event.time);
            card.querySelector('.facts').textContent =
                (event.name ? event.time + ' · ' : '') + event.count + '\u00a0张电子版';
            const [session, photo] = event.cover;
            const cover = addresses(encodeURIComponent(session), photo);
            loader.add(card.querySelector('img'), cover.thumbnail, cover.file);
        }
    }

    // Saved photos have names that tell guests and kinds apart: g02_composed_01.jpg.
    function photosOf(session, place) {
        const counts = {}, id = encodeURIComponent(session.id);
        return session.photos.map(photo => {
            const [kind, name] = photo;
            counts[kind] = (counts[kind] || 0) + 1;
            return Object.assign(addresses(id, photo), {
                kind,
                label: (album.isEvent ? session.time + ' ' : '') + kindLabel(kind),
                name: (album.isEvent ? `g${twoDigits(place)}_` : '') + `${kind}_${twoDigits(counts[kind])}` +
                    name.slice(name.lastIndexOf('.')).toLowerCase(),
            });
        });
    }

    function showHead(count) {
        const head = document.querySelector('.head');
        head.hidden = false;
        head.querySelector('.back').href = album.back;
        head.querySelector('.back').hidden = !album.back;
        head.querySelector('h2').textContent = album.title;
        head.querySelector('p').textContent =
            (album.isEvent ? album.sessions.length + ' 场拍摄 · ' : '') + count + ' 张电子版照片';
        const all = head.querySelector('.all');
        all.hidden = !album.archive;
        if (album.archive) all.href = album.archives + encodeURIComponent(album.archive);
    }

    // A slow phone takes a second to lay out the page. The first row is on its way by then.
    function fetchEarly(photo) {
        if (photo.thumbnail) new Image().src = photo.thumbnail;
    }

    function showPhotos() {
        const viewer = new Viewer(document.querySelector('.viewer'), loader,
            (photo, place, count) => `${photo.label} · ${place}/${count}`);

        // The code on a print leads to its photo, and behind that to its guest's others. Two booths at one event may
        // give the same number; older codes don't name the session, so they open a photo only if it is the one.
        const code = new URLSearchParams(location.search), number = code.get('photoNumber'), own = code.get('session');
        const isWanted = ([, name]) => number && name.split(/[-.~]/)[0] === number;
        const isGuests = session => own ? session.id.startsWith(own) : session.photos.some(isWanted);
        const guests = album.sessions.filter(isGuests);
        const sessions = [...guests, ...album.sessions.filter(one => !isGuests(one))];

        const all = [];
        sessions.forEach((session, index) => {
            const part = page.appendChild(copyOf('session'));
            const photos = photosOf(session, index + 1);
            if (index === 0) photos.slice(0, 3).forEach(fetchEarly);
            part.querySelector('.section').hidden = !album.isEvent;
            part.querySelector('h3').textContent = `📷 ${session.time} · ${photos.length} 张`;
            part.querySelector('a').hidden = !album.archives;
            part.querySelector('a').href = album.archives + encodeURIComponent(session.id);
            for (let first = 0; first < photos.length; first += 30)
                addGrid(part, photos.slice(first, first + 30), viewer);
            all.push(...photos);
        });
        viewer.setPhotos(all);
        showHead(all.length);
        const place = guests.length === 1 ? guests[0].photos.findIndex(isWanted) : -1;
        if (place >= 0) viewer.open(all[place]);
    }

    // A thousand cards would keep a slow phone busy for seconds: each grid has its height from the beginning, and its
    // cards when it comes near.
    const near = new ViewObserver(changes => {
        for (const {target, isIntersecting} of changes) {
            if (!isIntersecting) continue;
            near.unobserve(target);
            target.fill();
        }
    }, {rootMargin: '500px 0px'});

    function addGrid(part, photos, viewer) {
        const grid = part.appendChild(document.createElement('div'));
        const rows = Math.ceil(photos.length / 3);
        grid.className = 'grid';
        grid.style.paddingTop = `calc(${rows * 100 / 3}% + ${rows * 2 - 6}px)`;
        grid.fill = () => {
            grid.style.paddingTop = '';
            for (const photo of photos) grid.appendChild(photoCard(photo, loader)).onclick = () => viewer.open(photo);
        };
        near.observe(grid);
    }

    function showNothing(reason) {
        const back = page.appendChild(copyOf(reason)).querySelector('a');
        if (back) back.hidden = !album.back;
    }

    function explainDownloads() {
        const outside = document.querySelector('.outside');
        let since = 0; // the second tap of two mustn't close it
        outside.onclick = () => { outside.hidden = Date.now() - since > 500; };
        document.addEventListener('click', event => {
            if (!event.target.closest('a[download]:not(.save)')) return;
            event.preventDefault();
            outside.hidden = false;
            since = Date.now();
        });
    }

    if (isWeChat) explainDownloads();
    if (album.events && album.events.length) showEvents();
    else if (album.sessions && album.sessions.length) showPhotos();
    else showNothing(album.events ? 'no-events' : album.isEvent ? 'no-photos' : 'unknown');
})();
