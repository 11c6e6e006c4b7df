'use strict';
// What all pages of the album share: cards of photos, whose pictures are loaded as they come into view.

const kindLabels = {composed: '合成图', aicomposed: 'AI合成图', aistyle: 'AI特效', beauty: '美颜成片', gif: '动图',
    original: '原图', videos: '录像'};
const kindLabel = kind => kindLabels[kind] || kind;

// WeChat saves nothing from a link, but whatever a finger is held on.
const isWeChat = /MicroMessenger/i.test(navigator.userAgent);

const after = milliseconds => new Promise(resolve => setTimeout(resolve, milliseconds));

function load(image, address) {
    return new Promise((resolve, reject) => {
        image.onload = resolve;
        image.onerror = reject;
        image.src = address;
    });
}

// Tells which elements come near the screen, in the place of what iPhones before iOS 12.2 lack.
class ScrollObserver {
    constructor(tell, {rootMargin}) {
        this.tell = tell;
        this.margin = parseInt(rootMargin, 10);
        this.seen = new Map();
        this.isDue = false;
        for (const reason of ['scroll', 'resize']) addEventListener(reason, () => this.lookSoon(), {passive: true});
    }

    observe(element) {
        this.seen.set(element, false);
        this.lookSoon();
    }

    unobserve(element) {
        this.seen.delete(element);
    }

    lookSoon() {
        if (this.isDue) return;
        this.isDue = true;
        after(100).then(() => this.look());
    }

    look() {
        this.isDue = false;
        const changes = [];
        for (const [target, before] of this.seen) {
            const {top, bottom, height} = target.getBoundingClientRect();
            const isIntersecting = height > 0 && bottom > -this.margin && top < innerHeight + this.margin;
            if (isIntersecting !== before) changes.push({target, isIntersecting});
        }
        for (const {target, isIntersecting} of changes) this.seen.set(target, isIntersecting);
        if (changes.length) this.tell(changes);
    }
}
const ViewObserver = window.IntersectionObserver || ScrollObserver;

// Few pictures at a time: on a weak line the first row shall be there before the next one begins, and a tunnel refuses
// all phones while they ask for too much.
class PictureLoader {
    constructor(atOnce) {
        this.free = atOnce;
        this.isPaused = false;
        this.pictures = new Map(); // by the element that holds it: one without an address may have no size
        this.inView = new Set();
        this.view = new ViewObserver(changes => {
            for (const change of changes) {
                if (change.isIntersecting) this.inView.add(change.target);
                else this.inView.delete(change.target);
            }
            this.next();
        }, {rootMargin: '120px 0px'});
    }

    // The second address is tried once if the first one fails.
    add(image, ...addresses) {
        this.pictures.set(image.parentNode, {image, addresses});
        this.view.observe(image.parentNode);
    }

    pause(isPaused) {
        this.isPaused = isPaused;
        this.next();
    }

    next() {
        for (const holder of this.inView) {
            if (!this.free || this.isPaused) return;
            this.inView.delete(holder);
            this.view.unobserve(holder);
            this.free--;
            // One that hangs keeps its place for a while only.
            Promise.race([this.fetch(holder), after(20000)]).then(() => {
                this.free++;
                this.next();
            });
        }
    }

    async fetch(holder) {
        const picture = this.pictures.get(holder), {image, addresses} = picture;
        for (const address of addresses) {
            try {
                await load(image, address);
                image.classList.add('there');
                return;
            } catch (error) {
                continue;
            }
        }
        // The line may be back soon. What comes and can't be shown is tried once more, or a guest's data would run out.
        const comes = await fetch(addresses[addresses.length - 1], {method: 'HEAD'}).then(answer => answer.ok, () => false);
        if (comes && picture.isBroken) return;
        picture.isBroken = comes;
        after(10000).then(() => this.view.observe(holder));
    }
}

// importNode and not cloneNode: old phones never tell when an element comes into view that was made outside the page.
const copyOf = name => document.importNode(document.getElementById(name).content.firstElementChild, true);

// A photo: {kind, label, name, file, thumbnail}, where the thumbnail may be missing.
function photoCard(photo, loader) {
    const card = copyOf('photo');
    const tag = card.querySelector('.tag');
    tag.textContent = photo.kind === 'gif' ? 'GIF' : kindLabel(photo.kind);
    tag.classList.add(photo.kind);
    card.querySelector('.play').hidden = photo.kind !== 'videos';
    const addresses = [photo.thumbnail, photo.kind !== 'videos' && photo.file].filter(Boolean);
    if (addresses.length) loader.add(card.querySelector('img'), ...addresses);
    return card;
}
