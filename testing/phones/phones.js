// Opens pages as the guests' phones do: a new one, and one of 2018 (what WeChat shows pages with on many phones).
const fs = require('fs'), path = require('path'), zlib = require('zlib');
const puppeteer = require('puppeteer-core'); // newer releases no longer speak with so old a browser

function oldBrowser() {
    const package = path.dirname(require.resolve('chrome-aws-lambda/package.json')), program = package + '/chromium';
    if (!fs.existsSync(program)) {
        const unpacked = `${program}.${process.pid}`; // others may unpack it at the same time
        fs.writeFileSync(unpacked, zlib.brotliDecompressSync(fs.readFileSync(package + '/bin/chromium.br')), {mode: 0o755});
        fs.renameSync(unpacked, program);
    }
    return program;
}

const browsers = {old: oldBrowser, new: () => '/usr/bin/chromium'};

// A page on a phone, with a hand for it.
class Phone {
    constructor(name, page) {
        Object.assign(this, {name, page, errors: [], answers: []});
        page.on('pageerror', error => this.errors.push(String(error)));
        page.on('response', answer => this.answers.push({url: answer.url(), status: answer.status()}));
    }

    // What has been fetched from addresses that begin so.
    fetched(prefix) {
        return this.answers.filter(({url}) => new URL(url).pathname.startsWith(prefix));
    }

    async placeOf(selector) {
        await this.page.waitForSelector(selector, {visible: true});
        return this.page.evaluate(selector => {
            const box = document.querySelector(selector).getBoundingClientRect();
            return {x: box.left + box.width / 2, y: box.top + box.height / 2};
        }, selector);
    }

    async tap(selector) {
        const {x, y} = await this.placeOf(selector);
        await this.page.touchscreen.tap(x, y);
    }

    text(selector) {
        return this.page.$eval(selector, element => element.innerText.trim());
    }

    until(condition, ...values) {
        return this.page.waitForFunction(condition, {timeout: 60000, polling: 50}, ...values);
    }

    // Picture and sound run on.
    async plays(selector) {
        await this.page.$eval(selector, video => video.play());
        await this.until(selector => {
            const video = document.querySelector(selector);
            return video.currentTime > 1 && video.videoWidth > 0 && video.webkitAudioDecodedByteCount > 0;
        }, selector);
    }

    // The first pictures are there.
    untilPictures(count) {
        return this.until(count => document.querySelectorAll('img.there').length >= count, count);
    }
}

// Lets one of the phones do something: `visit` gets a Phone. Options: isWeChat; isWeak, for the line of a crowded venue
// and a slow processor; rules, by which names are found ("MAP album.example 127.0.0.1").
async function onPhone(name, {isWeChat = false, isWeak = false, rules = ''}, visit) {
    const browser = await puppeteer.launch({
        executablePath: browsers[name](),
        ignoreHTTPSErrors: true,
        args: ['--no-sandbox', '--headless', '--disable-gpu', '--disable-dev-shm-usage', '--host-resolver-rules=' + rules],
    });
    try {
        const page = await browser.newPage();
        await page.setViewport({width: 390, height: 844, deviceScaleFactor: 2, isMobile: true, hasTouch: true});
        await page.setUserAgent('Mozilla/5.0 (Linux; Android 8.1; MI 6) AppleWebKit/537.36 (KHTML, like Gecko) ' +
            'Version/4.0 Chrome/67.0 Mobile Safari/537.36' + (isWeChat ? ' MicroMessenger/7.0.4 NetType/WIFI' : ''));
        if (isWeak) {
            const line = await page.target().createCDPSession();
            await line.send('Network.enable');
            await line.send('Network.emulateNetworkConditions',
                {offline: false, latency: 150, downloadThroughput: 200000, uploadThroughput: 90000});
            await line.send('Emulation.setCPUThrottlingRate', {rate: 4});
        }
        await visit(new Phone(name, page));
    } finally {
        await browser.close();
    }
}

async function onEachPhone(options, visit) {
    for (const name of Object.keys(browsers)) await onPhone(name, options, visit);
}

// A program that consists of such visits.
function run(visits) {
    visits.catch(error => {
        console.error(error);
        process.exit(1);
    });
}

module.exports = {onPhone, onEachPhone, run};
